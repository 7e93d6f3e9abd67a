import { listEncryptedChats } from '../database/dao/chatEncryptionDao';
import {
  raiseEncryptionState,
  readEncryptionState,
} from '../database/dao/conversationsDao';
import {
  readSyncState,
  replaceSyncState,
  writeSyncState,
} from '../database/dao/syncStateDao';
import { serverNow } from '../services/serverClock';
import { supabase } from '../services/supabase';
import { number, rowShape, text } from '../utils/rowShape';
import { severalAtOnce } from '../utils/severalAtOnce';
import { shared } from '../utils/shared';
import { establishNextEpoch, KeyAllowanceError } from './chatKeyCopies';
import { fetchWaitingKeys, getSessionKey } from './chatKeys';
import {
  type ChatEpoch,
  newestOwnEpoch,
  newestSealingEpoch,
} from './chatKeyStore';
import { pendingCutoff, settleCutoff } from './keyCutoff';

export const KEY_MAX_AGE_MS = 7 * 24 * 3_600_000;
/** Catch-up brings old messages too; what they tell was dealt with long ago. */
const DEPARTURE_WINDOW_MS = 3 * 24 * 3_600_000;
const RETRY_REPLACING_MS = 600_000;
const CHATS_AT_ONCE = 2;

/** The time at which the server saw somebody leave; settled once a key is new. */
const departureKey = (conversationId: string) => `rekey:${conversationId}`;
const SETTLED = 'settled ';

/** The epoch that this phone sends with, "@", and since when. */
const inUseKey = (conversationId: string) => `key_since:${conversationId}`;

const noteKeyInUse = ({ conversationId, epoch }: ChatEpoch) =>
  writeSyncState(inUseKey(conversationId), `${epoch}@${Date.now()}`);

const newestKey = rowShape('newest key', { key_epoch: number, made_at: text });

/** Whoever made it, and whether or not anything was written with it yet. */
async function readNewestKey(conversationId: string) {
  const { data, error } = await supabase.rpc('get_newest_key_epoch', {
    target_conversation: conversationId,
  });
  if (error) throw new Error(error.message, { cause: error });
  const [newest] = newestKey.readAll(data);
  return { epoch: newest?.key_epoch ?? 0, madeAt: newest?.made_at ?? '' };
}

/** Whether texts can be sealed with that key, which is at hand then. */
async function takeEpoch({ conversationId, epoch }: ChatEpoch) {
  let own = await newestOwnEpoch(conversationId);
  if (own.epoch !== epoch) {
    await fetchWaitingKeys(conversationId);
    own = await newestOwnEpoch(conversationId);
  }
  return own.epoch === epoch && own.seals;
}

async function adoptEpoch(place: ChatEpoch): Promise<number> {
  const { conversationId, epoch } = place;
  await raiseEncryptionState(conversationId, { version: 1, epoch });
  await noteKeyInUse(place);
  return epoch;
}

/**
 * Moves the chat to a key above the given epoch, or with `since` to one that was
 * made later: whoever left at that time has all the older ones. If another
 * member's phone has made such a key, it serves all.
 */
async function moveOn(
  conversationId: string,
  above: number,
  since: string | null,
): Promise<number> {
  const takeNewest = async () => {
    const { epoch, madeAt } = await readNewestKey(conversationId);
    const serves = since
      ? Date.parse(madeAt) > Date.parse(since)
      : epoch > above;
    const isTaken = serves && (await takeEpoch({ conversationId, epoch }));
    return { epoch, isTaken };
  };
  const newest = await takeNewest();
  if (newest.isTaken)
    return adoptEpoch({ conversationId, epoch: newest.epoch });
  const epoch = await establishNextEpoch(
    conversationId,
    Math.max(newest.epoch, above) + 1,
    async (place) => {
      const other = await takeNewest();
      return other.isTaken && other.epoch === place.epoch;
    },
  );
  const { error } = await supabase.rpc('advance_conversation_epoch', {
    target_conversation: conversationId,
    new_epoch: epoch,
  });
  if (error)
    console.warn(
      '[Crypto] Could not move the chat to its new key:',
      error.message,
    );
  return adoptEpoch({ conversationId, epoch });
}

const joinMove = shared<number>();

/** Several texts at once need one new key, not one each. */
const startNewEpoch = (
  conversationId: string,
  above: number,
  since: string | null = null,
) =>
  joinMove(`${conversationId} ${since}`, () =>
    moveOn(conversationId, above, since),
  );

const replacing = new Map<string, Promise<void>>();
const replaceFailedAt = new Map<string, number>();

/** For whoever has to wait until a replacement in the background has ended. */
export const keyReplacementSettled = async (conversationId: string) =>
  replacing.get(conversationId);

/** In the background: the text at hand still goes out with the old key. */
async function replaceKeyIfOld(place: ChatEpoch): Promise<void> {
  const { conversationId, epoch } = place;
  const inUse = (await readSyncState(inUseKey(conversationId))) ?? '';
  const [usedEpoch, since] = inUse.split('@').map(Number);
  if (usedEpoch !== epoch || !Number.isFinite(since))
    return noteKeyInUse(place);
  // Either way: a clock that was a year ahead would keep the key for that year.
  if (Math.abs(Date.now() - Number(since)) < KEY_MAX_AGE_MS) return;
  const failedAt = replaceFailedAt.get(conversationId) ?? -Infinity;
  const failedLately = performance.now() - failedAt < RETRY_REPLACING_MS;
  if (replacing.has(conversationId) || failedLately) return;

  const replacement = startNewEpoch(conversationId, epoch)
    .then(
      () => undefined,
      (error: unknown) => {
        replaceFailedAt.set(conversationId, performance.now());
        console.warn('[Crypto] Could not replace an old chat key yet:', error);
      },
    )
    .finally(() => replacing.delete(conversationId));
  replacing.set(conversationId, replacement);
}

async function pendingDeparture(conversationId: string) {
  const departure = await readSyncState(departureKey(conversationId));
  return departure?.startsWith(SETTLED) ? null : departure;
}

/** What the phone itself knows about the keys of an encrypted chat. */
async function readKeyState(conversationId: string) {
  const [state, own, departure, cutoff] = await Promise.all([
    readEncryptionState(conversationId),
    newestOwnEpoch(conversationId),
    pendingDeparture(conversationId),
    pendingCutoff(conversationId),
  ]);
  if (!state || state.version <= 0) return null;
  const current = Math.max(state.epoch, 1);
  return {
    own,
    current,
    newest: Math.max(own.epoch, current),
    departure,
    cutoff,
  };
}

const renewIfOld = (place: ChatEpoch) =>
  replaceKeyIfOld(place).catch((error: unknown) =>
    console.warn("[Crypto] Could not look up a chat key's age:", error),
  );

/**
 * The epoch to seal with now, whose key is at hand afterwards. Null when the
 * chat isn't encrypted, or isn't on this phone.
 */
export async function ensureSendingEpoch(
  conversationId: string,
): Promise<number | null> {
  const state = await readKeyState(conversationId);
  if (!state) return null;
  const { current, newest, departure, cutoff } = state;
  let { own } = state;
  if (departure) {
    const epoch = await startNewEpoch(conversationId, newest, departure);
    // Whoever left meanwhile has written another time, and got the new key.
    await replaceSyncState(
      departureKey(conversationId),
      departure,
      SETTLED + departure,
    );
    return epoch;
  }
  if (cutoff) {
    const epoch = await startNewEpoch(conversationId, newest, cutoff);
    await settleCutoff(conversationId, cutoff);
    return epoch;
  }

  if (own.epoch < current && (await getSessionKey(conversationId, current)))
    // Newer ones may have come with it.
    own = await newestOwnEpoch(conversationId);
  const { epoch, seals } = own;
  if (epoch < current || !seals)
    return startNewEpoch(conversationId, Math.max(epoch, current)).catch(
      async (error: unknown) => {
        // Nobody has left, so an older key is as good until the next may be made.
        const older =
          error instanceof KeyAllowanceError &&
          (await newestSealingEpoch(conversationId));
        if (!older) throw error;
        return older;
      },
    );
  await renewIfOld({ conversationId, epoch });
  return epoch;
}

/** The same without the network: null where it takes another key first. */
export async function sendingEpochAtHand(
  conversationId: string,
): Promise<number | null> {
  const state = await readKeyState(conversationId);
  if (!state || state.departure || state.cutoff) return null;
  const { epoch, seals } = state.own;
  if (epoch < state.current || !seals) return null;
  void renewIfOld({ conversationId, epoch });
  return epoch;
}

/** The chat's next text gets a key that whoever left doesn't have. */
export async function noteMemberLeft(
  conversationId: string,
  leftAt: string,
): Promise<void> {
  const age = serverNow().getTime() - Date.parse(leftAt);
  if (age > DEPARTURE_WINDOW_MS) return;
  // A chat that isn't here, such as one deleted on this phone, may come back.
  const state = await readEncryptionState(conversationId);
  if (state?.version === 0) return;
  const key = departureKey(conversationId);
  const known = (await readSyncState(key))?.replace(SETTLED, '') ?? '';
  // The same departure is told more than once.
  if (leftAt > known) await writeSyncState(key, leftAt);
}

/** Without waiting for the chats' next texts. Returns how many have a key. */
export async function rotateEncryptedChatsNow(): Promise<number> {
  let settled = 0;
  await severalAtOnce(CHATS_AT_ONCE, await listEncryptedChats(), (chat) =>
    ensureSendingEpoch(chat).then(
      () => void (settled += 1),
      () => undefined, // Its next text tries again.
    ),
  );
  return settled;
}
