import { useEffect } from 'react';

import {
  noteScreensTakenDown,
  openConversation,
  takeChatOpenAtRebuild,
  useScreensForChats,
} from '../features/chat/openConversation';
import { takePendingAccountAction } from '../services/accountSlots';

/**
 * Opens the chat that a tap asked for before the account was switched, or the
 * one that was open when the system took the screens down. Over the main
 * screens, so that there is a way back to them.
 */
export function useAwaitedScreen(isInside: boolean): void {
  useScreensForChats();
  useEffect(() => {
    if (!isInside) return;
    const reopened = takeChatOpenAtRebuild();
    const asked = takePendingAccountAction();
    if (asked)
      openConversation({ id: asked.conversationId, initialName: asked.name });
    else if (reopened) openConversation({ id: reopened });
  }, [isInside]);

  // The application lives on without them.
  useEffect(() => () => noteScreensTakenDown(), []);
}
