import { sodium } from '../platform/sodium';
import {
  isMessageV2,
  messageBindingData,
  messageCiphertextBody,
} from './messageFormat';
import type { SealedText } from './openedTexts';

/** Throws when the text wasn't sealed with this key, or not as this message. */
export function openText(sealed: SealedText, key: Uint8Array): string {
  const { conversationId, epoch, envelope } = sealed;
  const bound = isMessageV2(envelope)
    ? messageBindingData(conversationId, epoch, sealed)
    : '';
  return sodium.aeadDecryptText(messageCiphertextBody(envelope), bound, key);
}
