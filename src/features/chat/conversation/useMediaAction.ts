import { router } from 'expo-router';
import { useEffect } from 'react';

import { useStableCallback } from '../../../components/useStableCallback';
import type { Message } from '../../../database/records';
import type { MediaAction } from '../../../services/openConversation';
import { getMessagesByIds } from '../../../sync/messageStore';

/**
 * Does what a photo's viewer was left for, wherever in the chat its message
 * lies. Each time once: the next may be the same.
 */
export function useMediaAction(
  action: MediaAction | undefined,
  messageId: string | undefined,
  does: Record<MediaAction, (message: Message) => void>,
): void {
  const run = useStableCallback(async (asked: MediaAction, id: string) => {
    const message = (await getMessagesByIds([id])).get(id);
    if (message) does[asked](message);
  });
  useEffect(() => {
    if (!action || !messageId) return;
    router.setParams({ mediaAction: undefined, mediaMessageId: undefined });
    run(action, messageId).catch((error: unknown) =>
      console.warn(`[Conversation] Could not ${action} a photo:`, error),
    );
  }, [action, messageId, run]);
}
