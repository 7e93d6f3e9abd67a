import { type Href, useRouter } from 'expo-router';
import { useEffect } from 'react';

import {
  noteScreensTakenDown,
  openConversation,
  takeChatOpenAtRebuild,
  useScreensForChats,
} from '../features/chat/openConversation';
import { takePendingAccountAction } from '../services/accountSlots';
import { setOpener, takeTappedChat } from './tappedChat';

/**
 * Opens what a tap asked for before somebody was there to see it, or the chat
 * that was open when the system took the screens down. Over the main screens, so
 * that there is a way back to them.
 */
export function useAwaitedScreen(isInside: boolean): void {
  const router = useRouter();
  useScreensForChats();
  useEffect(() => {
    if (!isInside) return;
    const reopened = takeChatOpenAtRebuild();
    const asked = takePendingAccountAction();
    const tapped = takeTappedChat();
    if (tapped) openConversation(tapped);
    else if (asked?.type === 'open_link') router.push(asked.path as Href);
    else if (asked)
      openConversation({ id: asked.conversationId, initialName: asked.name });
    else if (reopened) openConversation({ id: reopened });
    setOpener(openConversation);
    return () => setOpener(null);
  }, [isInside, router]);

  // The application lives on without them.
  useEffect(() => () => noteScreensTakenDown(), []);
}
