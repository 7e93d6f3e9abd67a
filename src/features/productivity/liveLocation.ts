import { getLocalConversation } from '../../database/dao/conversationsDao';
import { t } from '../../i18n';
import { isOnEarth } from '../../media/locationService';
import { appState } from '../../platform/appState';
import { keyValueStore } from '../../platform/keyValueStore';
import { position } from '../../platform/position';
import type { Position } from '../../platform/position.types';
import {
  accountInSlot,
  ACTIVE_SLOT,
  scopedKey,
  SLOT_IDS,
  type SlotId,
} from '../../services/accountSlots';
import { beforeSwitch } from '../../services/accountSwitch';
import { onChatsChanged } from '../../services/chatChanges';
import { callFor } from '../../services/otherAccountSignIn';
import { answerOf } from '../../services/serverAnswer';
import { serverNow } from '../../services/serverClock';
import { onSignOut } from '../../services/signOutHooks';
import { supabase } from '../../services/supabase';
import { untilAnswered } from '../../services/untilAnswered';
import { repeatEvery } from '../../utils/repeatEvery';

/** Where this phone is, for one chat and until a chosen time. */
export type ActiveLiveLocation = {
  conversationId: string;
  /** Also tells it from earlier ones in the same chat. */
  expiresAt: string;
};

const SEND_EVERY_MS = 15_000;
/** Whoever stands still asks this often whether they still share. */
const ASK_EVERY_MS = 60_000;

type Listener = (active: ActiveLiveLocation | null) => void;

let active: ActiveLiveLocation | null = null;
let stopFollowing: (() => void) | null = null;
const listeners = new Set<Listener>();

function show(sharing: ActiveLiveLocation | null): void {
  active = sharing;
  for (const listener of [...listeners]) listener(sharing);
}

const nameOf = ({ conversationId, expiresAt }: ActiveLiveLocation) =>
  `${conversationId} ${expiresAt}`;

const stopped = new Set<string>();

/** For this phone it has ended, even if the server hasn't heard of it yet. */
export const isStoppedHere = (sharing: ActiveLiveLocation): boolean =>
  stopped.has(nameOf(sharing));

const isSame = (one: ActiveLiveLocation, other: ActiveLiveLocation | null) =>
  one.conversationId === other?.conversationId &&
  one.expiresAt === other.expiresAt;

const isOver = (expiresAt: string): boolean =>
  !(Date.parse(expiresAt) > serverNow().getTime());

const keyOf = (slot: SlotId) => scopedKey('ovu_live_locations', slot);

/** What this phone began or stopped, until the server knows that it has ended. */
const readNoted = (slot: SlotId): ActiveLiveLocation[] =>
  JSON.parse(keyValueStore.getItem(keyOf(slot)) ?? '[]');

function forget(sharing: ActiveLiveLocation, slot: SlotId): void {
  const others = readNoted(slot).filter((each) => !isSame(each, sharing));
  if (others.length === 0) keyValueStore.removeItem(keyOf(slot));
  else keyValueStore.setItem(keyOf(slot), JSON.stringify(others));
}

function note(sharing: ActiveLiveLocation): void {
  const others = readNoted(ACTIVE_SLOT).filter(
    (each) => !isSame(each, sharing),
  );
  const noted = JSON.stringify([...others, sharing]);
  keyValueStore.setItem(keyOf(ACTIVE_SLOT), noted);
}

async function end(sharing: ActiveLiveLocation, slot: SlotId): Promise<void> {
  const { conversationId, expiresAt } = sharing;
  const which = { target_conversation: conversationId, ends: expiresAt };
  if (!isStoppedHere(sharing)) {
    stopped.add(nameOf(sharing));
    show(active);
  }
  if (isOver(expiresAt)) return forget(sharing, slot);
  if (slot === ACTIVE_SLOT)
    answerOf(await supabase.rpc('stop_location', which));
  else {
    const account = accountInSlot(slot);
    // Its next start ends it, then.
    if (!account) return;
    await callFor(account, 'stop_location', which);
  }
  forget(sharing, slot);
}

/** Also for accounts that were left without a network. */
const ending = untilAnswered(async () => {
  const due = SLOT_IDS.flatMap((slot) =>
    readNoted(slot)
      .filter((sharing) => !isSame(sharing, active))
      .map((sharing) => end(sharing, slot)),
  );
  // One that can't be ended yet holds up no other.
  const results = await Promise.allSettled(due);
  const failed = results.find(({ status }) => status === 'rejected');
  if (failed) throw new Error('Not all are ended', { cause: failed });
});

function stopHere(): void {
  stopFollowing?.();
  stopFollowing = null;
  if (!active) return;
  stopped.add(nameOf(active));
  show(null);
}
onSignOut(stopHere);

/** False when the server takes no position for it. */
async function send(
  step: 'start' | 'move',
  { conversationId, expiresAt }: ActiveLiveLocation,
  { latitude, longitude, accuracy }: Position,
): Promise<boolean> {
  const answer = await supabase.rpc(`${step}_location`, {
    target_conversation: conversationId,
    lat: latitude,
    lng: longitude,
    accuracy,
    ends: expiresAt,
  });
  return answerOf<boolean>(answer);
}

/** Sends where the phone is while the application is in front. Returns what ends it. */
function follow(sharing: ActiveLiveLocation, first: Position): () => void {
  let last = first;
  let isNew = false;
  let sentAt = Date.now();
  let stopWatching: (() => void) | null = null;

  function watchInFront() {
    const isInFront = appState.current() === 'active';
    if (isInFront === (stopWatching !== null)) return;
    stopWatching?.();
    stopWatching = isInFront
      ? position.watch((found) => {
          last = found;
          isNew = true;
        })
      : null;
  }

  async function sendLast() {
    const isDue = isNew || Date.now() - sentAt >= ASK_EVERY_MS;
    if (!stopWatching || !isDue) return;
    isNew = false;
    try {
      const isTaken = await send('move', sharing, last);
      sentAt = Date.now();
      if (!isTaken && active === sharing) await stopActiveLiveLocation();
    } catch (error) {
      isNew = true;
      console.warn('[liveLocation] Update failed:', error);
    }
  }

  watchInFront();
  const left = Date.parse(sharing.expiresAt) - serverNow().getTime();
  const end = setTimeout(() => void stopActiveLiveLocation(), left);
  const stops = [
    appState.onChange(watchInFront),
    repeatEvery(SEND_EVERY_MS, sendLast),
    () => stopWatching?.(),
    () => clearTimeout(end),
  ];
  return () => stops.forEach((stop) => stop());
}

/** Ends one that runs. Its errors are to be shown. */
export async function startLiveLocation(
  conversationId: string,
  minutes: number,
  from: Position,
): Promise<ActiveLiveLocation> {
  stopHere();
  const end = serverNow().getTime() + minutes * 60_000;
  const sharing = { conversationId, expiresAt: new Date(end).toISOString() };
  // First: whatever happens next, it will be ended.
  note(sharing);
  show(sharing);
  try {
    const isTaken = await send('start', sharing, from);
    if (!isTaken || active !== sharing)
      throw new Error(t('contactInfo', 'tryAgain'));
  } catch (error) {
    if (active === sharing) stopHere();
    void ending.run();
    throw error;
  }
  stopFollowing = follow(sharing, from);
  void ending.run();
  return sharing;
}

/** Here at once; the server hears of it as soon as it can be reached. */
export async function stopActiveLiveLocation(): Promise<void> {
  if (!active) return;
  stopHere();
  await ending.run();
}

/** Also one that another device of the account has begun. */
export async function stopLiveLocation(
  sharing: ActiveLiveLocation,
): Promise<void> {
  if (isSame(sharing, active)) return stopActiveLiveLocation();
  note(sharing);
  await ending.run();
}

export const getActiveLiveLocation = (): ActiveLiveLocation | null => active;

/** Hears at once how it stands, and of every change. */
export function subscribeToLiveLocation(listener: Listener): () => void {
  listeners.add(listener);
  listener(active);
  return () => void listeners.delete(listener);
}

/** Whoever deletes the chat here has nothing left that would say so. */
async function stopWithChat(changed: string[]): Promise<void> {
  const sharing = active;
  if (!sharing || !changed.includes(sharing.conversationId)) return;
  const chat = await getLocalConversation(sharing.conversationId);
  if (!chat && sharing === active) await stopActiveLiveLocation();
}

/** Ends what ran when the application did, and what runs when the account changes. */
export function startEndingLiveLocations(): () => void {
  const stops = [
    ending.start(),
    beforeSwitch(stopActiveLiveLocation),
    onChatsChanged((changed) => {
      stopWithChat(changed).catch((error: unknown) =>
        console.warn('[liveLocation] Could not look for the chat:', error),
      );
    }),
    stopHere,
  ];
  return () => stops.forEach((stop) => stop());
}

export type LivePlace = {
  /** Null when the server knows none. */
  place: { lat: number; lng: number } | null;
  hasEnded: boolean;
};

type Row = {
  latitude: number | null;
  longitude: number | null;
  expires_at: string;
  stopped_at: string | null;
};

/** Where somebody is in the sharing that ends then. */
export async function fetchLiveLocation(
  { conversationId, expiresAt }: ActiveLiveLocation,
  userId: string,
): Promise<LivePlace> {
  const [row] = answerOf<Row[]>(
    await supabase
      .from('live_locations')
      .select('latitude, longitude, expires_at, stopped_at')
      .eq('conversation_id', conversationId)
      .eq('user_id', userId),
  );
  // It has one row in a chat: a later sharing takes the place of this one.
  if (!row || Date.parse(row.expires_at) !== Date.parse(expiresAt))
    return { place: null, hasEnded: true };
  const { latitude: lat, longitude: lng, stopped_at: stoppedAt } = row;
  return {
    place:
      lat !== null && lng !== null && isOnEarth(lat, lng) ? { lat, lng } : null,
    hasEnded: stoppedAt !== null || isOver(expiresAt),
  };
}
