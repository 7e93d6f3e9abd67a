import type { PostgrestError } from '@supabase/supabase-js';

import { appState } from '../platform/appState';
import { notifications } from '../platform/notifications';
import { permissions } from '../platform/permissions';
import { pushes } from '../platform/pushes';
import { shared } from '../utils/shared';
import { within } from '../utils/within';
import { userIdsOnThisPhone } from './accountSlots';
import { makeFixedChannels, registerButtons } from './notificationChannels';
import { isSigningOut } from './signOutHooks';
import { supabase } from './supabase';
import { PUSH_TASK } from './taskNames';

/** The relay's answer has no limit of its own, and everybody waits for one. */
const RELAY_MS = 30_000;
/** How long a sign-out waits. */
const FIND_MS = 3_000;
const RELEASE_MS = 4_000;

/** The one that the server has for this account. */
let savedToken: string | null = null;
let claiming: Promise<void> = Promise.resolve();

const logged = (what: string) => (error: unknown) =>
  console.warn(`[push] Could not ${what}:`, error);

/**
 * Gets all ready for pushes and gives their address. Null where this phone gets
 * none, or its owner wants none. Asks nobody.
 */
async function registerForPushes(): Promise<string | null> {
  if (!notifications.isAvailable) return null;
  await makeFixedChannels();
  await registerButtons()
    .then(() => pushes.registerTaskAsync(PUSH_TASK))
    .catch(logged('register the buttons'));
  if (!(await permissions.readAsync('notifications')).granted) return null;
  const token = pushes.tokenAsync().catch((error: unknown) => {
    logged('obtain a push token')(error);
    return null;
  });
  return within(RELAY_MS, token);
}

/** The server is older than phones with several accounts. */
const isOutdated = ({ code, message }: PostgrestError) =>
  ['PGRST202', '42883'].includes(code) || message.includes('keep_user_ids');

async function claim(token: string): Promise<void> {
  // The server knows whether the sign-in still holds.
  const { data } = await supabase.auth.getUser();
  if (!data.user || isSigningOut()) return;
  const request = { push_token: token, push_platform: 'android' };
  const { error: refusal } = await supabase.rpc('claim_push_token', {
    ...request,
    keep_user_ids: userIdsOnThisPhone(),
  });
  const { error } =
    refusal && isOutdated(refusal)
      ? await supabase.rpc('claim_push_token', request)
      : { error: refusal };
  if (error) logged('save push token')(error.message);
  else savedToken = token;
}

async function register(): Promise<void> {
  const token = await registerForPushes();
  if (token === null || isSigningOut()) return;
  claiming = claim(token);
  await claiming;
}

const once = shared<void>();

/** This account's pushes come to this phone, as far as its owner allows them. */
export const refreshPushRegistration = () => once('register', register);

/** The system changes a phone's address now and then, and people what they allow. */
export function followPushToken(): () => void {
  const refresh = () => {
    refreshPushRegistration().catch(logged('refresh rotated token'));
  };
  const stops = [
    pushes.onTokenChange(refresh),
    appState.onChange((visibility) => {
      if (visibility === 'active' && savedToken === null) refresh();
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

async function release(): Promise<void> {
  // One that is on its way would come after the release.
  await within(RELEASE_MS, claiming);
  const token = savedToken ?? (await within(FIND_MS, registerForPushes()));
  savedToken = null;
  if (token === null) return;
  const removal = supabase
    .from('device_push_tokens')
    .delete()
    .eq('token', token)
    .then(({ error }) => {
      if (error) logged('remove push token')(error.message);
    });
  await within(RELEASE_MS, Promise.resolve(removal));
}

/**
 * Only whoever is signed in can take the phone's address back from the server, so
 * that goes first. Somebody who then stays signed in gets it again.
 */
export async function signOutReleasingPushToken<
  Result extends { error: unknown },
>(signOut: () => Promise<Result>): Promise<Result> {
  let isSignedOut = false;
  try {
    await release();
    const result = await signOut();
    isSignedOut = !result.error;
    return result;
  } finally {
    if (!isSignedOut) refreshPushRegistration().catch(() => undefined); // The next pass tries again.
  }
}
