import { readSyncState, writeSyncState } from '../database/dao/syncStateDao';
import { untilChatStands } from '../services/chatOpening';
import { RealtimeManager } from '../services/RealtimeManager';
import { serverNow } from '../services/serverClock';
import { signedInUserId } from '../services/signedInUser';
import { onSignOut } from '../services/signOutHooks';
import { supabase } from '../services/supabase';
import { chunksOf } from '../utils/chunksOf';
import { coalesced, coalescedEach } from '../utils/coalesced';
import { inSlices } from '../utils/inSlices';
import { numbers, rowShape, text } from '../utils/rowShape';
import { type Recipient, wrapKey } from './chatKeyCopies';
import { keysArrived, resolveLockedConversations } from './chatKeys';
import {
  type ChatKey,
  nameOf,
  openedKeys,
  openedKeysOfChat,
} from './chatKeyStore';
import { getCurrentDeviceId } from './deviceService';
import {
  deviceFields,
  rowToIdentity,
  type SeenDevice,
  usableDevices,
} from './deviceTrust';

const ANSWER_INTERVAL_MS = 2_000;
const SHARE_ALL_INTERVAL_MS = 600_000;
/** About 150 KB. */
const COPIES_A_REQUEST = 500;

let lastSharedAllAt = -Infinity;
let sharingAll = false;
onSignOut(() => {
  lastSharedAllAt = -Infinity;
});

type Handover = { chatKey: ChatKey; device: Recipient };

/** Returns how many of the devices lacked their copy. */
async function handOver(handovers: Handover[]): Promise<number> {
  const copies = [];
  for await (const { chatKey, device } of inSlices(handovers)) {
    // This phone's signature would vouch for it.
    if (chatKey.flaw === 'unsigned') continue;
    const copy = await wrapKey(chatKey, device);
    if (copy)
      copies.push({
        conversation_id: chatKey.conversationId,
        key_epoch: chatKey.epoch,
        device_id: device.deviceId,
        wrapped_key: copy.wrappedKey,
        signature: copy.signature,
      });
  }
  let added = 0;
  for (const some of chunksOf(copies, COPIES_A_REQUEST)) {
    const { data, error } = await supabase.rpc('add_conversation_keys', {
      calling_device: await getCurrentDeviceId(),
      copies: some,
    });
    if (error) throw new Error(error.message, { cause: error });
    added += Number(data);
  }
  return added;
}

const missingKeys = rowShape('device without keys', {
  ...deviceFields,
  conversation_id: text,
  missing_epochs: numbers,
});

/** A device that lacks these keys of a chat; none if it only came or changed. */
type Lack = SeenDevice & { epochs: number[] };

/** All chats and devices where nothing else is said. */
type Scope = { target_conversation?: string; changed_since?: string | null };

/** As the server says, without the devices that may have no keys. */
async function findLacks(scope: Scope): Promise<Lack[]> {
  const { data, error } = await supabase.rpc('list_missing_keys', {
    calling_device: await getCurrentDeviceId(),
    ...scope,
  });
  if (error) throw new Error(error.message, { cause: error });
  return usableDevices(
    missingKeys.readAll(data).map((row) => ({
      ...rowToIdentity(row),
      conversationId: row.conversation_id,
      epochs: row.missing_epochs,
    })),
  );
}

/** With the keys that this phone holds. Returns how many copies were missing. */
async function fill(lacks: Lack[]): Promise<number> {
  const chats = new Set(
    lacks.flatMap(({ epochs, conversationId }) =>
      epochs.length > 0 ? conversationId : [],
    ),
  );
  const keys = new Map<string, ChatKey>();
  for (const chat of chats)
    for (const chatKey of await openedKeysOfChat(chat))
      keys.set(nameOf(chat, chatKey.epoch), chatKey);
  return handOver(
    lacks.flatMap((device) =>
      device.epochs.flatMap((epoch) => {
        const chatKey = keys.get(nameOf(device.conversationId, epoch));
        return chatKey ? { chatKey, device } : [];
      }),
    ),
  );
}

/** Never fails: who goes without a key asks for it. */
async function provision(scope: Scope): Promise<void> {
  try {
    await fill(await findLacks(scope));
  } catch (error) {
    console.warn('[Crypto] Could not hand over chat keys:', error);
  }
}

/**
 * Hands the chat's keys to the members' devices that lack them: to people who
 * were just added to a group, with everything written before, and to whoever
 * asks.
 */
export const provisionConversation = coalescedEach((conversationId) =>
  provision({ target_conversation: conversationId }),
);

/** Up to when this phone knows which devices came or changed. */
const DEVICES_KNOWN_KEY = 'devices_known_until';

/**
 * The same for every chat; part of each sync pass, but not too often. However
 * many chats there are, one request shows whether anything is missing.
 */
export async function syncKeysToNewDevices({
  force = false,
}: { force?: boolean } = {}): Promise<number> {
  const isSoon = performance.now() - lastSharedAllAt < SHARE_ALL_INTERVAL_MS;
  if (sharingAll || (isSoon && !force)) return 0;
  sharingAll = true;
  lastSharedAllAt = performance.now();
  try {
    const startedAt = serverNow().toISOString();
    const added = await fill(
      await findLacks({
        changed_since: await readSyncState(DEVICES_KNOWN_KEY),
      }),
    );
    await writeSyncState(DEVICES_KNOWN_KEY, startedAt);
    return added;
  } finally {
    sharingAll = false;
  }
}

/**
 * Every key that this phone holds, for a device that the user has just linked.
 * Returns how many it lacked.
 */
export async function provisionAllToDevice(
  deviceId: string,
  kxPublicKey: string,
): Promise<number> {
  if (deviceId === (await getCurrentDeviceId())) return 0;
  const device = { deviceId, kxPublicKey };
  const keys = await openedKeys();
  return handOver(keys.map((chatKey) => ({ chatKey, device })));
}

const answerPause = () =>
  new Promise<void>((resolve) => setTimeout(resolve, ANSWER_INTERVAL_MS));

/** Who asks shortly after another is served a little later, with all others. */
const answerRequest = coalescedEach(async (conversationId) => {
  await provisionConversation(conversationId);
  await answerPause();
});

/** A computer that was just linked asks for chat after chat: it gets all at once. */
const answerOwnDevice = coalesced(async () => {
  await provision({});
  await answerPause();
});

/** Answers phones that miss a key, and notices when one arrives for this phone. */
export function startKeyExchange(): () => void {
  const stops = [
    RealtimeManager.subscribeToInboxEvent('key_request', (payload) => {
      const { conversation_id: conversationId, user_id: asking } = payload;
      if (asking === signedInUserId()) void answerOwnDevice();
      else if (typeof conversationId === 'string')
        void answerRequest(conversationId);
    }),
    RealtimeManager.subscribeToInboxEvent('session_key', (payload) => {
      const { conversation_id: conversationId, device_id: deviceId } = payload;
      if (typeof conversationId !== 'string') return;
      getCurrentDeviceId().then(
        (ownId) => {
          if (ownId === deviceId) keysArrived(conversationId);
        },
        () => undefined,
      );
    }),
    // What came while nothing was heard isn't announced again.
    RealtimeManager.onJoined(() => {
      untilChatStands()
        .then(resolveLockedConversations)
        .catch((error: unknown) =>
          console.warn('[Crypto] Could not look for missing keys:', error),
        );
    }),
  ];
  return () => stops.forEach((stop) => stop());
}
