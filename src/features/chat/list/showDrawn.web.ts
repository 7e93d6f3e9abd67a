import { flushSync } from 'react-dom';

import { noteScreen } from '../../../services/openConversation';
import { findAhead } from './drawnAhead';
import type { showDrawn as showDrawnOnPhone } from './showDrawn';

let isShowing = false;

/**
 * Also the screen around it. What draws the screens sets the same again, without
 * the priority: what still has that was not opened, and is hidden by what this
 * returns.
 */
function uncover(chat: HTMLElement): () => void {
  const uncovered: HTMLElement[] = [];
  let view: HTMLElement | null = chat;
  for (; view; view = view.parentElement) {
    if (view.style.display !== 'none') continue;
    view.style.setProperty('display', 'flex', 'important');
    uncovered.push(view);
  }
  return () => {
    for (const { style } of uncovered)
      if (style.getPropertyPriority('display')) style.display = 'none';
  };
}

/** Changing the screen takes longer than showing what is drawn already. */
export const showDrawn: typeof showDrawnOnPhone = (id, open) => {
  // A second tap reaches the list, which lies below.
  if (isShowing) return;
  const ahead = findAhead({ id });
  const chat = ahead && document.getElementById(ahead.key);
  if (!chat) return open();
  isShowing = true;
  const isStillHere = noteScreen();
  const coverUnopened = uncover(chat);
  requestAnimationFrame(() =>
    // The next frame begins when this one can be seen.
    requestAnimationFrame(() => {
      isShowing = false;
      // A call may have come in.
      if (isStillHere()) flushSync(open);
      coverUnopened();
    }),
  );
};
