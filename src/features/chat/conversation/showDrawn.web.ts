import { flushSync } from 'react-dom';

import { findAhead } from './drawnAhead';
import type { showDrawn as showDrawnOnPhone } from './showDrawn';

let isShowing = false;

/** Also the screen around it. What draws the screens sets the same again. */
function uncover(chat: HTMLElement): void {
  let view: HTMLElement | null = chat;
  for (; view; view = view.parentElement)
    if (view.style.display === 'none') view.style.display = 'flex';
}

/** Changing the screen takes longer than showing what is drawn already. */
export const showDrawn: typeof showDrawnOnPhone = (id, open) => {
  // A second tap reaches the list, which lies below.
  if (isShowing) return;
  const ahead = findAhead({ id });
  const chat = ahead && document.getElementById(ahead.key);
  if (!chat) return open();
  isShowing = true;
  uncover(chat);
  requestAnimationFrame(() =>
    // The next frame begins when this one can be seen.
    requestAnimationFrame(() => {
      isShowing = false;
      flushSync(open);
    }),
  );
};
