import { signedLinks } from './signedLinks';
import { SUPABASE_URL } from './supabase';

const BUCKET = 'avatars';

const SIGNED = `/storage/v1/object/sign/${BUCKET}/`;
const PUBLIC = `/storage/v1/object/public/${BUCKET}/`;

const links = signedLinks(BUCKET);

/** In the bucket, under a path that has to be signed, or anywhere else. */
type Picture = { path: string } | { address: string };

/** What a stored value stands for; null when its address is broken. */
export function avatarPicture(value: string): Picture | null {
  for (const marker of [SIGNED, PUBLIC]) {
    const at = value.indexOf(marker);
    if (at < 0) continue;
    const [path = ''] = value.slice(at + marker.length).split('?');
    try {
      return { path: decodeURIComponent(path) };
    } catch {
      return null;
    }
  }
  const complete = /^(https?|file|content|data|blob):/i.test(value);
  return complete ? { address: value } : { path: value };
}

/**
 * Not on somebody else's server, which would learn who looks at it: the address
 * of a chat comes with a picture, and anybody can write such an address.
 */
export const isOurPicture = (value: string): boolean =>
  !/^https?:/i.test(value) || value.startsWith(`${SUPABASE_URL}/`);

/** An address that can be drawn; null when there is none. Never fails. */
export async function resolveAvatarUrl(
  value: string | null | undefined,
): Promise<string | null> {
  const picture = value ? avatarPicture(value) : null;
  if (!picture) return null;
  if ('address' in picture) return picture.address;
  return links.get(picture.path);
}
