import type { Session } from '@supabase/supabase-js';

import { secureStore } from '../platform/secureStore';
import { shared } from '../utils/shared';
import { scopedKey, type SlotAccount, type SlotId } from './accountSlots';
import {
  fetchInTime,
  isSession,
  readSessionOf,
  SESSION_STORAGE_BASE_KEY,
  SUPABASE_ANON_KEY,
  SUPABASE_URL,
} from './supabase';

/** A request may take its time until the server looks at the token. */
const SURELY_HOLDS_MS = 30_000;

/** Posts the body, or reads where there is none. */
const ask = (path: string, body?: object, token = SUPABASE_ANON_KEY) =>
  fetchInTime(`${SUPABASE_URL}${path}`, {
    method: body ? 'POST' : 'GET',
    headers: {
      apikey: SUPABASE_ANON_KEY,
      Authorization: `Bearer ${token}`,
      'Content-Type': 'application/json',
    },
    body: body && JSON.stringify(body),
  });

/**
 * Only ever replaces the stored sign-in by its successor. Whatever fails leaves it
 * as it is: for a token whose answer was lost the server gives the same successor
 * again, so the account's own client can go on from there.
 */
async function renew(slot: SlotId, old: Session): Promise<Session | null> {
  const { refresh_token } = old;
  const answer = await ask('/auth/v1/token?grant_type=refresh_token', {
    refresh_token,
  });
  const renewed: unknown = answer.ok ? await answer.json() : null;
  if (!isSession(renewed)) return null;
  // By this phone's clock, as the client reckons it.
  const expires_at = Math.floor(Date.now() / 1000) + renewed.expires_in;
  const session = { ...renewed, expires_at };
  const stored = await readSessionOf(slot);
  if (stored?.refresh_token !== refresh_token) return null;
  await secureStore.setItemAsync(
    scopedKey(SESSION_STORAGE_BASE_KEY, slot),
    JSON.stringify(session),
  );
  return session;
}

const once = shared<Session | null>();

const sessionFor = ({ slot, userId }: SlotAccount) =>
  once(slot, async () => {
    const stored = await readSessionOf(slot);
    if (stored?.user.id !== userId) return null;
    const endsAt = (stored.expires_at ?? 0) * 1000;
    return endsAt > Date.now() + SURELY_HOLDS_MS ? stored : renew(slot, stored);
  });

async function askFor(account: SlotAccount, path: string, body?: object) {
  const session = await sessionFor(account);
  if (!session) throw new Error('The other account is not signed in');
  const answer = await ask(`/rest/v1/${path}`, body, session.access_token);
  if (!answer.ok) throw new Error(`The server answered ${answer.status}`);
  return answer;
}

/**
 * Calls a procedure of the server for an account in another slot, whose own client
 * isn't running.
 */
export async function callFor(
  account: SlotAccount,
  procedure: string,
  args: object,
): Promise<unknown> {
  const answer = await askFor(account, `rpc/${procedure}`, args);
  // Not every procedure has something to say.
  return JSON.parse((await answer.text()) || 'null');
}

/** Whether the server shows the account any row of a table that fits. */
export async function hasRowFor(
  account: SlotAccount,
  table: string,
  filter: Record<string, string>,
): Promise<boolean> {
  const query = Object.entries({ select: 'id', limit: '1', ...filter })
    .map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
    .join('&');
  const answer = await askFor(account, `${table}?${query}`);
  return ((await answer.json()) as unknown[]).length > 0;
}
