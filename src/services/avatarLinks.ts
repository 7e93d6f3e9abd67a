import { batched } from '../utils/batched';
import { supabase, SUPABASE_URL } from './supabase';

const BUCKET = 'avatars';
const LIFETIME_S = 3_600;
/** A link is renewed before it ends: what is drawn with it still has to load. */
const MARGIN_MS = 5 * 60_000;

const SIGNED = `/storage/v1/object/sign/${BUCKET}/`;
const PUBLIC = `/storage/v1/object/public/${BUCKET}/`;

type Link = { url: string; expiresAt: number };

const links = new Map<string, Link>();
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

/** Never asks the server. */
function peekSignedAvatarUrl(path: string): string | null {
  const link = links.get(path);
  return link && link.expiresAt - Date.now() > MARGIN_MS ? link.url : null;
}

/** An address that can be drawn; null when there is none. Never fails. */
export async function resolveAvatarUrl(
  value: string | null | undefined,
): Promise<string | null> {
  const picture = value ? avatarPicture(value) : null;
  if (!picture) return null;
  if ('address' in picture) return picture.address;
  return peekSignedAvatarUrl(picture.path) ?? signedLink(picture.path);
}

const signedLink = batched(async (paths) => {
  const signed = await signAll(paths);
  const expiresAt = Date.now() + LIFETIME_S * 1_000;
  for (const [path, url] of signed) links.set(path, { url, expiresAt });
  return signed;
});

/** One missing picture can fail the whole request: then each is asked alone. */
async function signAll(paths: string[]): Promise<Map<string, string>> {
  const bucket = supabase.storage.from(BUCKET);
  const signed = new Map<string, string>();
  const { data } = await bucket.createSignedUrls(paths, LIFETIME_S);
  if (data) {
    data.forEach((item, index) => {
      const path = item.path ?? paths[index];
      if (path && item.signedUrl) signed.set(path, item.signedUrl);
    });
    return signed;
  }
  await Promise.all(
    paths.map(async (path) => {
      const answer = await bucket.createSignedUrl(path, LIFETIME_S);
      if (answer.data) signed.set(path, answer.data.signedUrl);
    }),
  );
  return signed;
}
