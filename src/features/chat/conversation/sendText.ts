import type { Message } from '../../../database/records';
import { digest } from '../../../platform/digest';
import { perfMark, perfStart } from '../../../services/perfLog';
import { serverNow } from '../../../services/serverClock';
import { processQueueOnce } from '../../../sync/messageQueue';
import { insertOutgoingMessage } from '../../../sync/messageStore';
import type { MessageFeed } from './messageFeed';

type Text = {
  conversationId: string;
  senderId: string;
  content: string;
  replyToMessageId: string | null;
};

/** A text as it is shown until the database has it. */
const toMessage = (text: Text): Message => {
  const clientMessageId = digest.randomUUID();
  return {
    ...text,
    id: clientMessageId,
    clientMessageId,
    messageType: 'text',
    encryptionVersion: 0,
    keyEpoch: 0,
    editedAt: null,
    deletedAt: null,
    expiresAt: null,
    createdAt: serverNow().toISOString(),
    syncStatus: 'sending',
    pinnedAt: null,
    starred: false,
  };
};

/**
 * In the chat at once, then on the phone, then on its way. Fails when the phone
 * couldn't keep it; it is out of the chat again then.
 */
export async function sendText(feed: MessageFeed, text: Text): Promise<void> {
  perfStart('send', 'tap');
  const message = toMessage(text);
  feed.show(message);
  perfMark('send', 'bubble');
  try {
    await insertOutgoingMessage(message);
  } catch (error) {
    feed.takeBack(message.clientMessageId);
    throw error;
  }
  perfMark('send', 'stored');
  void processQueueOnce().then(() => perfMark('send', 'queue-done'));
}
