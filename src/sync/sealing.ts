import { MessageCryptoService } from '../crypto/MessageCryptoService';
import { SessionKeyService } from '../crypto/SessionKeyService';

export type Sealed = { content: string; keyEpoch: number };

/** With the chat's key of the moment. Fails for as long as none can be had. */
export async function sealForChat(
  conversationId: string,
  text: string,
  message: { senderId: string; clientMessageId: string },
): Promise<Sealed> {
  const keyEpoch = await SessionKeyService.ensureSendingEpoch(conversationId);
  if (keyEpoch === null) throw new Error('This chat has no key on this phone.');
  const content = await MessageCryptoService.encrypt(
    conversationId,
    keyEpoch,
    text,
    message,
  );
  return { content, keyEpoch };
}
