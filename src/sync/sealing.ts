import { MessageCryptoService } from '../crypto/MessageCryptoService';
import { SessionKeyService } from '../crypto/SessionKeyService';

export type Sealed = { content: string; keyEpoch: number };
type Writing = { senderId: string; clientMessageId: string };

async function seal(
  conversationId: string,
  keyEpoch: number,
  text: string,
  message: Writing,
): Promise<Sealed> {
  const content = await MessageCryptoService.encrypt(
    conversationId,
    keyEpoch,
    text,
    message,
  );
  return { content, keyEpoch };
}

/** With the chat's key of the moment. Fails for as long as none can be had. */
export async function sealForChat(
  conversationId: string,
  text: string,
  message: Writing,
): Promise<Sealed> {
  const epoch = await SessionKeyService.ensureSendingEpoch(conversationId);
  if (epoch === null) throw new Error('This chat has no key on this phone.');
  return seal(conversationId, epoch, text, message);
}

/** The same without the network. Null where the key has to come over it. */
export async function sealAtHand(
  conversationId: string,
  text: string,
  message: Writing,
): Promise<Sealed | null> {
  try {
    const epoch = await SessionKeyService.sendingEpochAtHand(conversationId);
    if (epoch === null) return null;
    return await seal(conversationId, epoch, text, message);
  } catch (error) {
    console.warn('[Messages] Could not seal a message yet:', error);
    return null;
  }
}
