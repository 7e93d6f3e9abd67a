import { sodium } from '../platform/sodium';
import { supabase } from '../services/supabase';
import { nullable, rowShape, text } from '../utils/rowShape';
import { type ChatEpoch, type ChatKey, prepareLocalKey } from './chatKeyStore';
import { ensureDeviceRegistered } from './deviceRegistration';
import { getCurrentDeviceId } from './deviceService';
import {
  type DeviceIdentity,
  observeDevice,
  readDeviceIdentities,
  trustFetchedKey,
} from './deviceTrust';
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
  wrapped_key: text,
  signature: nullable(text),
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
  const usable: DeviceIdentity[] = [];
  for (const device of readDeviceIdentities(data))
    if (await observeDevice(device, conversationId)) usable.push(device);
  return usable;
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

/**
 * Makes a new key and hands it to all members' devices in one go. Nothing is
 * kept unless the server has taken it.
 */
export async function establishNewEpoch(place: ChatEpoch): Promise<void> {
  const { conversationId, epoch } = place;
  await ensureDeviceRegistered();
  const chatKey = { ...place, key: sodium.randomBytes(KEY_BYTES) };
  const saveKey = await prepareLocalKey(chatKey);

  const keys = [];
  for (const device of await usableMemberDevices(conversationId)) {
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
  });
  const next = Number(error?.details);
  // Never back: that number may have a key on this phone.
  if (error && next > epoch)
    throw new EpochTakenError(error.message, next, { cause: error });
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

export type FetchedKey = ChatKey & {
  /** By the server's clock. */
  copiedAt: string;
};

/** This device's copy, opened. Null when there is none that can be trusted. */
export async function fetchKeyCopy({
  conversationId,
  epoch,
}: ChatEpoch): Promise<FetchedKey | null> {
  const recipientDeviceId = await getCurrentDeviceId();
  const { data, error } = await supabase
    .from('conversation_session_keys')
    .select('wrapped_key, signature, created_by_device_id, created_at')
    .eq('conversation_id', conversationId)
    .eq('key_epoch', epoch)
    .eq('device_id', recipientDeviceId)
    .maybeSingle();
  if (error) throw new Error(error.message, { cause: error });
  const row = data && copyRow.read(data);
  if (!row) return null;

  const verdict = await trustFetchedKey(
    {
      wrappedKey: row.wrapped_key,
      signature: row.signature,
      createdByDeviceId: row.created_by_device_id,
      createdAt: row.created_at,
    },
    { conversationId, epoch, recipientDeviceId },
  );
  if (!verdict.trusted) {
    console.warn(
      `[Crypto] Refused a key for ${conversationId}:${epoch}: ${verdict.reason}`,
    );
    return null;
  }
  const key = await IdentityKeyService.openSealedBox(row.wrapped_key);
  if (key?.length !== KEY_BYTES) return null;
  return { conversationId, epoch, key, copiedAt: row.created_at };
}
