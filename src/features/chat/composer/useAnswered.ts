import { useEffect, useState } from 'react';

import { readMessageByClientId } from '../../../database/dao/messagesDao';
import type { Message } from '../../../database/records';
import { followChat } from '../../../services/chatChanges';
import { isOver } from '../../../sync/lifetimes';
import { openMessage } from '../../../sync/openedMessages';
import { coalesced } from '../../../utils/coalesced';
import { reuseValue } from '../../../utils/reuse';

/** As it is by now; null when it is gone. */
async function readAgain({ conversationId, clientMessageId }: Message) {
  const stored = await readMessageByClientId(conversationId, clientMessageId);
  const message = stored && (await openMessage(stored));
  return message && !isOver(message) ? message : null;
}

/**
 * The message that the next one answers. It may be edited, deleted or expire
 * while somebody still writes.
 */
export function useAnswered() {
  const [answered, answer] = useState<Message | null>(null);
  const id = answered?.clientMessageId;

  useEffect(() => {
    if (!answered) return;
    let isCurrent = true;
    const follow = coalesced(async () => {
      const fresh = await readAgain(answered);
      if (isCurrent) answer((shown) => reuseValue(shown, fresh));
    });
    const report = (error: unknown) =>
      console.warn('[Conversation] Could not read what is answered:', error);
    follow().catch(report);
    const stop = followChat(
      answered.conversationId,
      () => void follow().catch(report),
    );
    return () => {
      isCurrent = false;
      stop();
    };
    // The same message with another text is followed already.
    // eslint-disable-next-line react-hooks/exhaustive-deps
  }, [id]);

  return [answered, answer] as const;
}
