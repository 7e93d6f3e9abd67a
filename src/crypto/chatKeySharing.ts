import { listHandedKeys, noteHandedKey } from '../database/dao/sessionKeysDao';
import { readSyncState, writeSyncState } from '../database/dao/syncStateDao';
import { RealtimeManager } from '../services/RealtimeManager';
import { onSignOut } from '../services/signOutHooks';
import { supabase } from '../services/supabase';
import { rowShape, text } from '../utils/rowShape';
import { severalAtOnce } from '../utils/severalAtOnce';
import { type Recipient, usableMemberDevices, wrapKey } from './chatKeyCopies';
import { keysArrived } from './chatKeys';
import { type ChatKey, openedKeys, openedKeysOfChat } from './chatKeyStore';
import { getCurrentDeviceId } from './deviceService';

/** How soon the keys of one chat are shared again. */
const SHARE_INTERVAL_MS = 10_000;
const ANSWER_INTERVAL_MS = 2_000;
const SHARE_ALL_INTERVAL_MS = 600_000;
const KEYS_AT_ONCE = 8;

const lastSharedAt = new Map<string, number>();
let lastSharedAllAt = -Infinity;
let sharingAll = false;
onSignOut(() => {
  lastSharedAt.clear();
  lastSharedAllAt = -Infinity;
});

type Handover = 'new' | 'known' | 'failed';

/** What can't be handed over now is tried again the next time. */
async function handKey(chatKey: ChatKey, device: Recipient): Promise<Handover> {
  const { conversationId, epoch, flaw } = chatKey;
  // This phone's signature would vouch for it.
  if (flaw === 'unsigned') return 'known';
  const copy = await wrapKey(chatKey, device);
  if (!copy) return 'failed';
  const { data, error } = await supabase.rpc('add_conversation_device_key', {
    target_conversation: conversationId,
    target_epoch: epoch,
    calling_device: await getCurrentDeviceId(),
    target_device: device.deviceId,
    target_wrapped_key: copy.wrappedKey,
    target_signature: copy.signature,
  });
  if (error) {
    console.warn('[Crypto] Could not hand over a chat key:', error.message);
    return 'failed';
  }
  await noteHandedKey(conversationId, { epoch, deviceId: device.deviceId });
  return data === true ? 'new' : 'known';
}

/**
 * Tells how each handover went. `again`: whose devices also get copies that they
 * had from this phone before.
 */
async function shareKeys(
  conversationId: string,
  keys: ChatKey[],
  again: (userId: string) => boolean = () => false,
): Promise<Handover[]> {
  const ownId = await getCurrentDeviceId();
  const handed = new Set(
    (await listHandedKeys(conversationId)).map(
      ({ epoch, deviceId }) => `${epoch}:${deviceId}`,
    ),
  );

  // Keys of chats that the user has left stay on the phone.
  const devices = await usableMemberDevices(conversationId).catch(() => null);
  if (!devices) return ['failed'];
  const handovers: Handover[] = [];
  for (const device of devices) {
    if (device.deviceId === ownId) continue;
    for (const key of keys) {
      const isHanded = handed.has(`${key.epoch}:${device.deviceId}`);
      if (isHanded && !again(device.userId)) continue;
      handovers.push(await handKey(key, device));
    }
  }
  return handovers;
}

const countNew = (handovers: Handover[]) =>
  handovers.filter((handover) => handover === 'new').length;

/**
 * Hands the chat's keys to the members' devices that lack them. `immediate`:
 * somebody asked, if known `askedBy`. In a large group the others must not cost
 * everybody's phone a request for each key. Returns how many copies were missing.
 */
export async function provisionConversation(
  conversationId: string,
  {
    immediate = false,
    askedBy,
  }: { immediate?: boolean; askedBy?: string } = {},
): Promise<number> {
  const interval = immediate ? ANSWER_INTERVAL_MS : SHARE_INTERVAL_MS;
  const last = lastSharedAt.get(conversationId) ?? -Infinity;
  if (performance.now() - last < interval) return 0;
  lastSharedAt.set(conversationId, performance.now());
  const keys = await openedKeysOfChat(conversationId);
  if (keys.length === 0) return 0;
  const handovers = await shareKeys(
    conversationId,
    keys,
    (userId) => immediate && (askedBy ?? userId) === userId,
  );
  return countNew(handovers);
}

const deviceMark = rowShape('device mark', {
  conversation_id: text,
  mark: text,
});

/** Which keys the devices of a chat had last from this phone, and which devices. */
const sharedKey = (conversationId: string) => `keys_shared:${conversationId}`;

/** Looks only into chats that have other devices or keys than the last time. */
async function shareWithChangedDevices(): Promise<number> {
  const { data, error } = await supabase.rpc('list_device_marks');
  if (error) throw new Error(error.message, { cause: error });
  const keysByChat = new Map<string, ChatKey[]>();
  for (const key of await openedKeys()) {
    const known = keysByChat.get(key.conversationId);
    if (known) known.push(key);
    else keysByChat.set(key.conversationId, [key]);
  }

  let added = 0;
  for (const { conversation_id: chat, mark } of deviceMark.readAll(data)) {
    const keys = keysByChat.get(chat);
    if (!keys) continue;
    const shared = `${keys.length} ${mark}`;
    if ((await readSyncState(sharedKey(chat))) === shared) continue;
    const handovers = await shareKeys(chat, keys);
    added += countNew(handovers);
    if (!handovers.includes('failed'))
      await writeSyncState(sharedKey(chat), shared);
  }
  return added;
}

/** The same for every chat; part of each sync pass, but not too often. */
export async function syncKeysToNewDevices({
  force = false,
}: { force?: boolean } = {}): Promise<number> {
  const isSoon = performance.now() - lastSharedAllAt < SHARE_ALL_INTERVAL_MS;
  if (sharingAll || (isSoon && !force)) return 0;
  sharingAll = true;
  lastSharedAllAt = performance.now();
  try {
    return await shareWithChangedDevices();
  } finally {
    sharingAll = false;
  }
}

/**
 * Every key that this phone holds, for a device that the user has just linked.
 * Returns how many arrived.
 */
export async function provisionAllToDevice(
  deviceId: string,
  kxPublicKey: string,
): Promise<number> {
  if (deviceId === (await getCurrentDeviceId())) return 0;
  const device = { deviceId, kxPublicKey };
  let arrived = 0;
  await severalAtOnce(KEYS_AT_ONCE, await openedKeys(), async (key) => {
    if ((await handKey(key, device)) !== 'failed') arrived += 1;
  });
  return arrived;
}

/** Answers phones that miss a key, and notices when one arrives for this phone. */
export function startKeyExchange(): () => void {
  const stops = [
    RealtimeManager.subscribeToInboxEvent('key_request', (payload) => {
      const { conversation_id: conversationId, user_id: userId } = payload;
      if (typeof conversationId !== 'string') return;
      provisionConversation(conversationId, {
        immediate: true,
        askedBy: typeof userId === 'string' ? userId : undefined,
      }).catch((error: unknown) =>
        console.warn('[Crypto] Could not answer a key request:', error),
      );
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
  ];
  return () => stops.forEach((stop) => stop());
}
