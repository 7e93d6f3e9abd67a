import { requireCaller } from '../_shared/project.ts';
import { serve } from '../_shared/serve.ts';

/** Phones keep them until two hours before the end. */
const LIFETIME_MS = 24 * 60 * 60 * 1000;

/** What a relay accepts that shares the secret: until when, and a seal on it. */
async function seal(username: string, secret: string): Promise<string> {
  const encoder = new TextEncoder();
  const algorithm = { name: 'HMAC', hash: 'SHA-1' };
  const key = await crypto.subtle.importKey(
    'raw',
    encoder.encode(secret),
    algorithm,
    false,
    ['sign'],
  );
  const seal = await crypto.subtle.sign('HMAC', key, encoder.encode(username));
  return btoa(String.fromCharCode(...new Uint8Array(seal)));
}

serve(async (request) => {
  await requireCaller(request);
  const urls = (Deno.env.get('TURN_URLS') ?? '')
    .split(/[\s,]+/)
    .filter(Boolean);
  const secret = Deno.env.get('TURN_SECRET');
  // Calls go without where they can.
  if (urls.length === 0 || !secret) return { urls: [] };
  const expiresAt = new Date(Date.now() + LIFETIME_MS);
  // The relay tells people apart, but needn't know who they are.
  const username = `${Math.floor(expiresAt.getTime() / 1000)}:${crypto.randomUUID()}`;
  return {
    urls,
    username,
    credential: await seal(username, secret),
    expiresAt: expiresAt.toISOString(),
  };
});
