import type { Message } from '../database/records';

/** Stand in for texts that can't be read here: the key is still to come … */
export const ENCRYPTED_PLACEHOLDER = '[Encrypted Message]';
/** … or the text was changed on its way, and no key will open it. */
export const DECRYPTION_FAILED = '[Decryption Failed]';
/** … or it came readable into an encrypted chat, where only the server writes so. */
export const NOT_ENCRYPTED = '[Not Encrypted]';

/** Why a text stays sealed. What a chat's own lock hides is another matter. */
export function lockedState({
  encryptionVersion,
  content,
}: Pick<Message, 'encryptionVersion' | 'content'>):
  'waiting' | 'unreadable' | 'notEncrypted' | null {
  if (encryptionVersion <= 0) return null;
  if (content === ENCRYPTED_PLACEHOLDER) return 'waiting';
  if (content === NOT_ENCRYPTED) return 'notEncrypted';
  return content === DECRYPTION_FAILED ? 'unreadable' : null;
}
