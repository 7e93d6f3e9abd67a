import type { Session } from '@supabase/supabase-js';

import { sodium } from '../../src/platform/sodium';

const ADDRESS = '/functions/v1/web-link';
const ASK_EVERY_MS = 1_000;
/** The server forgets a code after two minutes. */
const SHOWN_MS = 110_000;

/**
 * Has a code shown until a phone lets this browser into its account. Null when
 * none has done so in time.
 */
export async function waitForPhone(
  show: (link: string) => void,
): Promise<Session | null> {
  await sodium.ready;
  const keys = sodium.boxKeyPair();
  const code = sodium.toBase64(sodium.randomBytes(32));
  const webPublicKey = sodium.toBase64(keys.publicKey);
  await fetch(ADDRESS, {
    method: 'PUT',
    body: JSON.stringify({ code, webPublicKey }),
  });
  show(`weblink?c=${code}&k=${webPublicKey}`);
  const end = Date.now() + SHOWN_MS;
  while (Date.now() < end) {
    await new Promise((resolve) => setTimeout(resolve, ASK_EVERY_MS));
    const answer = await fetch(`${ADDRESS}?code=${code}`).catch(() => null);
    if (!answer?.ok) continue;
    const { session } = (await answer.json()) as { session: string };
    const opened = sodium.boxSealOpen(sodium.fromBase64(session), keys);
    return JSON.parse(new TextDecoder().decode(opened)) as Session;
  }
  return null;
}
