import { signedLinks } from './signedLinks';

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
 * Whether it lies among the faces, which are made small before they are drawn. The
 * address of a chat comes with a picture, and anybody can write such an address:
 * another server would learn who looks, and a few bytes can hold up the screen.
 */
export function isOurPicture(value: string): boolean {
  const picture = avatarPicture(value);
  return picture !== null && 'path' in picture;
}

/** An address that can be drawn; null when there is none. Never fails. */
export async function resolveAvatarUrl(
  value: string | null | undefined,
): Promise<string | null> {
  const picture = value ? avatarPicture(value) : null;
  if (!picture) return null;
  if ('address' in picture) return picture.address;
  return links.get(picture.path);
}
