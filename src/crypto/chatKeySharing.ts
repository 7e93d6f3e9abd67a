import { listHandedKeys, noteHandedKey } from '../database/dao/sessionKeysDao';
import { RealtimeManager } from '../services/RealtimeManager';
import { onSignOut } from '../services/signOutHooks';
import { supabase } from '../services/supabase';
import { type Recipient, usableMemberDevices, wrapKey } from './chatKeyCopies';
import { keysArrived } from './chatKeys';
import { type ChatKey, openedKeys, openedKeysOfChat } from './chatKeyStore';
import { getCurrentDeviceId } from './deviceService';

/** How soon the keys of one chat are shared again. */
const SHARE_INTERVAL_MS = 10_000;
const ANSWER_INTERVAL_MS = 2_000;
const SHARE_ALL_INTERVAL_MS = 600_000;
const HANDOVER_WORKERS = 8;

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
  const { conversationId, epoch } = chatKey;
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

/** `again`: also copies that this phone has handed over before. */
async function shareKeys(
  conversationId: string,
  keys: ChatKey[],
  { again }: { again: boolean },
): Promise<number> {
  const ownId = await getCurrentDeviceId();
  const handed = new Set(
    (await listHandedKeys(conversationId)).map(
      ({ epoch, deviceId }) => `${epoch}:${deviceId}`,
    ),
  );
  const isHanded = (device: Recipient, { epoch }: ChatKey) =>
    handed.has(`${epoch}:${device.deviceId}`);

  // Keys of chats that the user has left stay on the phone.
  const devices = await usableMemberDevices(conversationId).catch(() => []);
  const copies = devices
    .filter(({ deviceId }) => deviceId !== ownId)
    .flatMap((device) => keys.map((key) => ({ device, key })));
  const missing = copies.filter(({ device, key }) => !isHanded(device, key));
  const repeated = copies.filter(({ device, key }) => isHanded(device, key));
  let added = 0;
  // Who asks has most likely never had any.
  for (const { device, key } of again ? [...missing, ...repeated] : missing)
    if ((await handKey(key, device)) === 'new') added += 1;
  return added;
}

/**
 * Hands the chat's keys to the members' devices that lack them. `immediate`:
 * somebody asked. Returns how many copies were missing.
 */
export async function provisionConversation(
  conversationId: string,
  { immediate = false }: { immediate?: boolean } = {},
): Promise<number> {
  const interval = immediate ? ANSWER_INTERVAL_MS : SHARE_INTERVAL_MS;
  const last = lastSharedAt.get(conversationId) ?? -Infinity;
  if (performance.now() - last < interval) return 0;
  lastSharedAt.set(conversationId, performance.now());
  const keys = await openedKeysOfChat(conversationId);
  if (keys.length === 0) return 0;
  return shareKeys(conversationId, keys, { again: immediate });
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
    const keysByChat = new Map<string, ChatKey[]>();
    for (const key of await openedKeys()) {
      const known = keysByChat.get(key.conversationId);
      if (known) known.push(key);
      else keysByChat.set(key.conversationId, [key]);
    }
    let added = 0;
    for (const [conversationId, keys] of keysByChat)
      added += await shareKeys(conversationId, keys, { again: false });
    return added;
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
  const waiting = await openedKeys();
  let arrived = 0;
  async function work() {
    for (let key = waiting.shift(); key; key = waiting.shift())
      if ((await handKey(key, device)) !== 'failed') arrived += 1;
  }
  await Promise.all(Array.from({ length: HANDOVER_WORKERS }, work));
  return arrived;
}

/** Answers phones that miss a key, and notices when one arrives for this phone. */
export function startKeyExchange(): () => void {
  const stops = [
    RealtimeManager.subscribeToInboxEvent('key_request', (payload) => {
      if (typeof payload.conversation_id !== 'string') return;
      provisionConversation(payload.conversation_id, { immediate: true }).catch(
        (error: unknown) =>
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
