import { sodium } from '../platform/sodium';
import { SEALED_THUMBNAIL_PREFIX } from './formats';
import { newNonce } from './newNonce';

export { SEALED_THUMBNAIL_PREFIX } from './formats';

/** The most that the server's column takes. */
export const THUMBNAIL_MAX_CHARS = 64_000;

export const isSealedThumbnail = (value: unknown): value is string =>
  typeof value === 'string' && value.startsWith(SEALED_THUMBNAIL_PREFIX);

/**
 * Previews are small JPEGs, in standard Base64 while open. Null when it can't be
 * sealed: the message then goes without one.
 */
export async function sealThumbnail(
  key: Uint8Array,
  thumbnail: string,
): Promise<string | null> {
  await sodium.ready;
  try {
    const jpeg = sodium.fromStandardBase64(thumbnail.replace(/\s+/g, ''));
    const nonce = newNonce();
    const sealed = sodium.aeadEncrypt(jpeg, '', nonce, key);
    const parts = [nonce, sealed].map((part) => sodium.toBase64(part));
    const text = SEALED_THUMBNAIL_PREFIX + parts.join(':');
    return text.length <= THUMBNAIL_MAX_CHARS ? text : null;
  } catch {
    return null;
  }
}

export async function openThumbnail(
  key: Uint8Array,
  stored: string,
): Promise<string | null> {
  if (!isSealedThumbnail(stored)) return null;
  await sodium.ready;
  const [nonce = '', sealed = ''] = stored
    .slice(SEALED_THUMBNAIL_PREFIX.length)
    .split(':');
  try {
    const jpeg = sodium.aeadDecrypt(
      sodium.fromBase64(sealed),
      '',
      sodium.fromBase64(nonce),
      key,
    );
    return sodium.toStandardBase64(jpeg);
  } catch {
    return null;
  }
}
