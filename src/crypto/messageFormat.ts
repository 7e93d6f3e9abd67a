import { bindingOf, checkEpoch, MESSAGE_V2_PREFIX } from './formats';

/**
 * Before this moment (2026-11-30, UTC) phones wrote texts without a binding,
 * since older ones couldn't open others. Both forms are read for ever.
 */
export const MESSAGE_V2_WRITES_FROM_MS = 1_795_996_800_000;

export const writesMessageV2 = (now = Date.now()) =>
  now >= MESSAGE_V2_WRITES_FROM_MS;

export type MessageBinding = { senderId: string; clientMessageId: string };

export const isMessageV2 = (envelope: string) =>
  envelope.startsWith(MESSAGE_V2_PREFIX);

export const messageCiphertextBody = (envelope: string) =>
  isMessageV2(envelope) ? envelope.slice(MESSAGE_V2_PREFIX.length) : envelope;

/** So that a text opens only as this message of this person in this chat. */
export function messageBindingData(
  conversationId: string,
  epoch: number,
  { senderId, clientMessageId }: MessageBinding,
): string {
  if (!conversationId)
    throw new Error('A message binding needs its conversation');
  checkEpoch(epoch);
  if (!senderId || !clientMessageId)
    throw new Error('A message binding needs the sender and the message id');
  return bindingOf(
    'message',
    conversationId.toLowerCase(),
    epoch,
    senderId.toLowerCase(),
    clientMessageId.toLowerCase(),
  );
}
