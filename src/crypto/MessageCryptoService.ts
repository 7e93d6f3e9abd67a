import { CAME_READABLE } from '../database/dao/remoteMessagesDao';
import { sodium } from '../platform/sodium';
import { onSignOut } from '../services/signOutHooks';
import { getLocalSessionKey, getSessionKey } from './chatKeys';
import { keyInMemory } from './chatKeyStore';
import { MESSAGE_V2_PREFIX } from './formats';
import {
  messageBindingData,
  type MessageBinding,
  writesMessageV2,
} from './messageFormat';
import { newNonce } from './newNonce';
import { forgetTexts, recallText, rememberText } from './openedTexts';
import { openText } from './openText';
import {
  DECRYPTION_FAILED,
  ENCRYPTED_PLACEHOLDER,
  NOT_ENCRYPTED,
} from './placeholders';

/** Message texts on their way out and in. */
export const MessageCryptoService = {
  /** Fails for as long as the chat's key can't be had. */
  async encrypt(
    conversationId: string,
    epoch: number,
    text: string,
    binding: MessageBinding,
    { now }: { now?: number } = {},
  ): Promise<string> {
    const key =
      keyInMemory(conversationId, epoch) ??
      (await getSessionKey(conversationId, epoch));
    if (!key) throw new Error('No session key found for this epoch.');
    const nonce = newNonce();
    if (!writesMessageV2(now))
      return sodium.aeadEncryptText(text, '', nonce, key);
    const bound = messageBindingData(conversationId, epoch, binding);
    return MESSAGE_V2_PREFIX + sodium.aeadEncryptText(text, bound, nonce, key);
  },

  /**
   * The text, or the placeholder that says why there is none. `forDisplay`:
   * doesn't wait for the network; the key's arrival is announced.
   */
  async decrypt(
    conversationId: string,
    epoch: number,
    envelope: string,
    { senderId, clientMessageId }: MessageBinding,
    { forDisplay = false }: { forDisplay?: boolean } = {},
  ): Promise<string> {
    if (envelope.startsWith(CAME_READABLE)) return NOT_ENCRYPTED;
    const sealed = {
      conversationId,
      epoch,
      senderId,
      clientMessageId,
      envelope,
    };
    const known = recallText(sealed);
    if (known !== undefined) return known;

    const lookUp = forDisplay ? getLocalSessionKey : getSessionKey;
    const key =
      keyInMemory(conversationId, epoch) ??
      (await lookUp(conversationId, epoch));
    if (!key) return ENCRYPTED_PLACEHOLDER;
    try {
      const text = openText(sealed, key);
      rememberText(sealed, text);
      return text;
    } catch (error) {
      console.warn('[Crypto] Decryption failed:', error);
      return DECRYPTION_FAILED;
    }
  },

  clearPlaintextCache: forgetTexts,
};

onSignOut(forgetTexts);
