import { type Href, router } from 'expo-router';
import { useEffect } from 'react';

import { t } from '../i18n';
import { useScreensTakenDown } from '../platform/screensTakenDown';
import type { PendingAccountAction } from '../services/accountSlots';
import {
  noteScreensTakenDown,
  openConversation,
  openScreen,
  takeChatOpenAtRebuild,
  useScreensForChats,
} from '../services/openConversation';
import { showToast } from '../store/toasts';
import { setOpener, takeAwaited } from './askedFor';
import { loadSignedInPart, signedInPart } from './signedInPartLoader';

/** At a start the program of calls may still be on its way. */
async function openCall(open: () => unknown): Promise<void> {
  try {
    await loadSignedInPart();
    await open();
  } catch (error) {
    console.warn('[Startup] Could not open the call:', error);
  }
}

function open(asked: PendingAccountAction): void {
  switch (asked.type) {
    case 'open_chat':
      return openConversation({
        id: asked.conversationId,
        initialName: asked.name,
        focusMessageId: asked.messageId,
      });
    case 'open_link':
      return router.push(asked.path as Href);
    case 'open_room':
      return void openCall(() => signedInPart().enterRoom(asked.roomId));
    case 'calls_tab':
      // By its address it isn't found from another tab.
      return openScreen('(tabs)', { screen: 'calls' }, 'POP_TO');
    case 'open_todo':
      return openScreen('(tabs)', { screen: 'todo' }, 'POP_TO');
    case 'chats_restored':
      showToast(t('backup', 'doneTitle'), 'success');
      return openScreen('(tabs)', { screen: 'chats' }, 'POP_TO');
    case 'open_call':
    case 'answer_call':
      return void openCall(() => signedInPart().followAskedCall(asked));
  }
}

/**
 * Opens what a tap asked for before somebody was there to see it, or the chat
 * that was open when the system took the screens down. Over the main screens, so
 * that there is a way back to them.
 */
export function useAwaitedScreen(isInside: boolean): void {
  useScreensForChats();
  useEffect(() => {
    if (!isInside) return;
    const reopened = takeChatOpenAtRebuild();
    const asked = takeAwaited();
    if (asked) open(asked);
    else if (reopened) openConversation({ id: reopened });
    setOpener(open);
    return () => setOpener(null);
  }, [isInside]);
  useScreensTakenDown(noteScreensTakenDown);
}
