import { serverNow } from '../../services/serverClock';
import { supabase, SUPABASE_URL } from '../../services/supabase';
import { within } from '../../utils/within';

/** A relay whose credentials run out sooner may fail in the middle of a call. */
const MARGIN_MS = 2 * 3_600_000;

/** Phones on one machine find each other, and no server here would answer. */
const isOneMachine = /^https?:\/\/(127\.0\.0\.1|localhost)\b/.test(
  SUPABASE_URL,
);

/** A call doesn't wait for what just wasn't to be had. */
const NEXT_TRY_MS = 60_000;

/** They tell a phone its own address, as others see it. */
const ADDRESS_SERVERS: RTCIceServer[] = isOneMachine
  ? []
  : [
      {
        urls: (
          process.env.EXPO_PUBLIC_STUN_URLS ||
          'stun:stun.l.google.com:19302,stun:stun1.l.google.com:19302'
        ).split(','),
      },
    ];

type Relay = {
  urls: string[];
  username: string;
  credential: string;
  expiresAt: string;
};

let relay: Relay | null = null;
let request: Promise<void> | null = null;
/** The server has none, or was out of reach. */
let failedAt = -Infinity;

const isFresh = () =>
  relay !== null &&
  Date.parse(relay.expiresAt) - serverNow().getTime() > MARGIN_MS;

async function fetchRelay(): Promise<void> {
  try {
    const { data, error } =
      await supabase.functions.invoke<Partial<Relay>>('turn-credentials');
    if (error) throw error;
    const { urls, username, credential, expiresAt } = data ?? {};
    if (urls?.length && username && credential && expiresAt)
      relay = { urls, username, credential, expiresAt };
    else failedAt = performance.now();
  } catch (error) {
    failedAt = performance.now();
    console.warn('[calls] Could not get a relay, going on without:', error);
  } finally {
    request = null;
  }
}

/** At most one request at a time. */
const renew = () => (request ??= fetchRelay());

/** What helps phones in different networks find a way to each other. Never fails. */
export async function getIceServers(limitMs: number): Promise<RTCIceServer[]> {
  if (!isFresh()) {
    const mayWait = performance.now() - failedAt > NEXT_TRY_MS;
    // An answer that comes too late still helps the next call.
    const request = renew();
    if (mayWait) await within(limitMs, request);
  }
  if (!relay || !isFresh()) return ADDRESS_SERVERS;
  const { urls, username, credential } = relay;
  return [...ADDRESS_SERVERS, { urls, username, credential }];
}

/** So that the next call needn't wait for them. */
export function prefetchIceServers(): void {
  if (!isFresh()) void renew();
}
