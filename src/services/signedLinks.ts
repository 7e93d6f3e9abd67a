import { batched } from '../utils/batched';
import { onSignOut } from './signOutHooks';
import { supabase } from './supabase';

const LIFETIME_S = 3_600;
/** A link is renewed before it ends: what is drawn with it still has to load. */
const MARGIN_MS = 5 * 60_000;

type Link = { url: string; expiresAt: number };

/** Links to what lies in a bucket, by its path, kept while they are good. */
export function signedLinks(bucket: string) {
  const links = new Map<string, Link>();
  onSignOut(() => links.clear());

  const sign = batched(async (paths) => {
    const signed = await signAll(bucket, paths);
    const expiresAt = Date.now() + LIFETIME_S * 1_000;
    for (const [path, url] of signed) links.set(path, { url, expiresAt });
    return signed;
  });

  /** Never asks the server. */
  function peek(path: string): string | null {
    const link = links.get(path);
    return link && link.expiresAt - Date.now() > MARGIN_MS ? link.url : null;
  }
  return {
    peek,
    /** Null when there is none. Never fails. */
    get: async (path: string): Promise<string | null> =>
      peek(path) ?? sign(path),
  };
}

/** One missing file can fail the whole request: then each is asked alone. */
async function signAll(
  bucketName: string,
  paths: string[],
): Promise<Map<string, string>> {
  const bucket = supabase.storage.from(bucketName);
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
