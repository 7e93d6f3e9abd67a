import { perfMark, perfStart } from '../../../services/perfLog';
import { processQueueOnce } from '../../../sync/messageQueue';
import {
  insertOutgoingMessage,
  newMessage,
  type OutgoingMessage,
} from '../../../sync/outgoingMessages';
import type { Outgoing } from '../openChat/messageFeed';
import { filesBefore } from './filesBefore';

/**
 * In the chat at once, then on the phone, then on its way. Fails when the phone
 * couldn't keep it; it is out of the chat again then.
 */
export async function sendText(
  feed: Outgoing,
  text: OutgoingMessage,
): Promise<void> {
  perfStart('send', 'tap');
  const message = newMessage(text);
  feed.show(message);
  perfMark('send', 'bubble');
  try {
    await insertOutgoingMessage(
      { ...message, draft: text.draft },
      filesBefore(message.conversationId),
    );
  } catch (error) {
    feed.takeBack(message.clientMessageId);
    throw error;
  }
  perfMark('send', 'stored');
  void processQueueOnce().then(() => perfMark('send', 'queue-done'));
}
