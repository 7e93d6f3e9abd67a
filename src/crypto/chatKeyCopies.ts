import type { KeyFlaw } from '../database/dao/sessionKeysDao';
import { digest } from '../platform/digest';
import { sodium } from '../platform/sodium';
import { supabase } from '../services/supabase';
import { inSlices } from '../utils/inSlices';
import { nullable, number, type Row, rowShape, text } from '../utils/rowShape';
import { type ChatEpoch, type ChatKey, prepareLocalKeys } from './chatKeyStore';
import { ensureDeviceRegistered } from './deviceRegistration';
import { getCurrentDeviceId } from './deviceService';
import {
  type DeviceIdentity,
  readDeviceIdentities,
  trustFetchedKey,
  usableDevices,
} from './deviceTrust';
import { bindingOf } from './formats';
import { IdentityKeyService } from './IdentityKeyService';
import { wrapBindingMessage } from './keyBinding';

/**
 * The server holds one copy of a chat key for each device, sealed for that
 * device and signed by the one that made it.
 */
const KEY_BYTES = 32;
/** Other devices may take the next numbers. */
const EPOCH_TRIES = 5;

const copyRow = rowShape('key copy', {
  key_epoch: number,
  wrapped_key: text,
  signature: nullable(text),
  key_check: nullable(text),
  created_by_device_id: nullable(text),
  created_at: text,
});

/** Members' devices that may have the chat's keys, this one included. */
export async function usableMemberDevices(
  conversationId: string,
): Promise<DeviceIdentity[]> {
  const { data, error } = await supabase.rpc(
    'list_conversation_member_devices',
    { target_conversation: conversationId },
  );
  if (error)
    throw new Error('Could not fetch member devices for encryption.', {
      cause: error,
    });
  return usableDevices(
    readDeviceIdentities(data).map((device) => ({ ...device, conversationId })),
  );
}

export type Recipient = Pick<DeviceIdentity, 'deviceId' | 'kxPublicKey'>;

function sealFor(device: Recipient, key: Uint8Array): string | null {
  // It gets its copy when it has a key for it.
  if (!device.kxPublicKey) return null;
  try {
    const publicKey = sodium.fromBase64(device.kxPublicKey);
    return sodium.toBase64(sodium.boxSeal(key, publicKey));
  } catch (error) {
    console.warn(
      `[Crypto] Could not seal a chat key for ${device.deviceId}:`,
      error,
    );
    return null;
  }
}

type SignedCopy = { wrappedKey: string; signature: string };

/**
 * Null when the device has no usable key: one member's phone must not keep the
 * whole chat from being encrypted.
 */
export async function wrapKey(
  { conversationId, epoch, key }: ChatKey,
  device: Recipient,
): Promise<SignedCopy | null> {
  const wrappedKey = sealFor(device, key);
  if (!wrappedKey) return null;
  const signature = await IdentityKeyService.signDetached(
    wrapBindingMessage(conversationId, epoch, device.deviceId, wrappedKey),
  );
  return { wrappedKey, signature };
}

/**
 * Stands on the server beside an epoch's copies, so that whoever gets one sees
 * whether it holds the key that the others have. It tells nothing about the key.
 */
export const keyCheckOf = ({ conversationId, epoch, key }: ChatKey) =>
  digest.sha256Async(
    bindingOf('keyCheck', conversationId, epoch, sodium.toBase64(key)),
  );

/** Another device was first. */
class EpochTakenError extends Error {
  constructor(
    message: string,
    /** The number that the server would take now. */
    readonly next: number,
    options: ErrorOptions,
  ) {
    super(message, options);
  }
}

/** This person has made many keys for the chat, and has to wait for the next. */
export class KeyAllowanceError extends Error {}
const ALLOWANCE_USED = 'E2E02';

/**
 * Makes a new key and hands it to all members' devices in one go. Nothing is
 * kept unless the server has taken it.
 */
export async function establishNewEpoch(place: ChatEpoch): Promise<void> {
  const { conversationId, epoch } = place;
  await ensureDeviceRegistered();
  const chatKey = { ...place, key: sodium.randomBytes(KEY_BYTES) };
  const saveKey = await prepareLocalKeys([chatKey]);

  const keys = [];
  const devices = await usableMemberDevices(conversationId);
  for await (const device of inSlices(devices)) {
    const copy = await wrapKey(chatKey, device);
    if (copy)
      keys.push({
        device_id: device.deviceId,
        wrapped_key: copy.wrappedKey,
        signature: copy.signature,
      });
  }
  const { error } = await supabase.rpc('store_conversation_session_keys', {
    target_conversation: conversationId,
    target_epoch: epoch,
    calling_device: await getCurrentDeviceId(),
    keys,
    target_key_check: await keyCheckOf(chatKey),
  });
  const next = Number(error?.details);
  // Never back: that number may have a key on this phone.
  if (error && next > epoch)
    throw new EpochTakenError(error.message, next, { cause: error });
  if (error?.code === ALLOWANCE_USED)
    throw new KeyAllowanceError(error.message, { cause: error });
  if (error) {
    console.warn('[Crypto] Failed to store session keys:', error.message);
    throw new Error('Could not establish encryption session.', {
      cause: error,
    });
  }
  await saveKey();
}

/**
 * Moves the chat to a new key, at the first free number from the given one on.
 * `take`: whether the key that somebody else has made at a number will do.
 */
export async function establishNextEpoch(
  conversationId: string,
  first: number,
  take: (place: ChatEpoch) => Promise<boolean> = () => Promise.resolve(false),
): Promise<number> {
  let epoch = first;
  for (let tries = 1; ; tries += 1)
    try {
      await establishNewEpoch({ conversationId, epoch });
      return epoch;
    } catch (error) {
      if (!(error instanceof EpochTakenError)) throw error;
      if (await take({ conversationId, epoch })) return epoch;
      if (tries === EPOCH_TRIES) throw error;
      epoch = error.next;
    }
}

type CopyRow = Row<typeof copyRow>;

/** The key in this device's copy, or why it is of no use. */
async function openCopy(
  row: CopyRow,
  place: ChatEpoch,
): Promise<ChatKey | string> {
  const key = await IdentityKeyService.openSealedBox(row.wrapped_key);
  if (key?.length !== KEY_BYTES) return 'does not open';
  const chatKey = { ...place, key };
  if (row.key_check && row.key_check !== (await keyCheckOf(chatKey)))
    return 'not the key that the others have';
  let flaw: KeyFlaw | null = null;
  if (!row.signature) flaw = 'unsigned';
  else if (!row.key_check) flaw = 'unchecked';
  return { ...chatKey, flaw };
}

/** While the server holds a copy for this device, it takes no other. */
async function makeRoomForAnother(
  { conversationId, epoch }: ChatEpoch,
  row: CopyRow,
): Promise<void> {
  const { error } = await supabase.rpc('refuse_conversation_key', {
    target_conversation: conversationId,
    target_epoch: epoch,
    calling_device: await getCurrentDeviceId(),
    refused_wrapped_key: row.wrapped_key,
  });
  if (error)
    console.warn('[Crypto] Could not give back a key copy:', error.message);
}

/** Null for a copy that is of no use now; one that never will be goes back. */
async function acceptCopy(
  row: CopyRow,
  conversationId: string,
): Promise<ChatKey | null> {
  const place = { conversationId, epoch: row.key_epoch };
  const verdict = await trustFetchedKey(
    {
      wrappedKey: row.wrapped_key,
      signature: row.signature,
      createdByDeviceId: row.created_by_device_id,
      createdAt: row.created_at,
    },
    { ...place, recipientDeviceId: await getCurrentDeviceId() },
  );
  if (!verdict) {
    console.warn('[Crypto] Could not check who made a key; it has to wait');
    return null;
  }
  const opened = verdict.trusted ? await openCopy(row, place) : verdict.reason;
  if (typeof opened !== 'string') return opened;
  console.warn(
    `[Crypto] Refused a key for ${conversationId}:${place.epoch}: ${opened}`,
  );
  await makeRoomForAnother(place, row);
  return null;
}

/** A longer list doesn't fit into an address. */
const MOST_KNOWN = 500;

/**
 * This device's copies of the chat's keys, opened, as far as they can be trusted.
 * `known`: the epochs, newest first, that nobody has to send again.
 */
export async function fetchKeyCopies(
  conversationId: string,
  known: number[],
): Promise<ChatKey[]> {
  const { data, error } = await supabase
    .from('conversation_session_keys')
    .select(
      'key_epoch, wrapped_key, signature, key_check, created_by_device_id, created_at',
    )
    .eq('conversation_id', conversationId)
    .eq('device_id', await getCurrentDeviceId())
    .not('key_epoch', 'in', `(${known.slice(0, MOST_KNOWN).join()})`);
  if (error) throw new Error(error.message, { cause: error });
  const keys: ChatKey[] = [];
  for await (const row of inSlices(copyRow.readAll(data))) {
    if (known.includes(row.key_epoch)) continue;
    const key = await acceptCopy(row, conversationId);
    if (key) keys.push(key);
  }
  return keys;
}
