import type { Message, MessageType } from '../database/records';
import { processQueueOnce } from './messageQueue';
import {
  insertOutgoingMessage,
  type OutgoingMessage,
} from './outgoingMessages';

type Listener = (message: Message) => void;

const listeners = new Set<Listener>();

/** Tells of each card that leaves, whichever screen made it. Returns what ends it. */
export function onCardSent(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/**
 * Sends what was made for a chat outside of its field. Fails when the phone
 * couldn't keep it.
 */
export async function sendCard(
  card: OutgoingMessage & { messageType: MessageType; content: string },
): Promise<void> {
  const message = await insertOutgoingMessage(card);
  for (const listener of [...listeners]) listener(message);
  void processQueueOnce();
}
