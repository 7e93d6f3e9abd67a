import { buildInfo } from '../platform/buildInfo';
import { digest } from '../platform/digest';
import {
  deleteItemAsync,
  getItemAsync,
  setItemAsync,
} from '../services/accountSecureStore';
import { keptUntilSignOut } from '../services/keptUntilSignOut';
import { requireUserId, signedInUserId } from '../services/signedInUser';
import { sessionIdOf, supabase } from '../services/supabase';
import { nullable, type Row, rowShape, text } from '../utils/rowShape';

const DEVICE_ITEM = 'ovu_wendral_device_id';

/** An account on this phone is one device, whatever else runs on the phone. */
const deviceId = keptUntilSignOut(async () => {
  const stored = await getItemAsync(DEVICE_ITEM);
  if (stored) return stored;
  const made = digest.randomUUID();
  await setItemAsync(DEVICE_ITEM, made);
  return made;
});

export const getCurrentDeviceId = deviceId.get;

/** The next one who asks gets a new id. */
export async function resetCurrentDeviceIdentity(): Promise<void> {
  deviceId.forget();
  await deleteItemAsync(DEVICE_ITEM);
}

/** Also says that the device is in use. Nobody signed in: nothing to say. */
export async function registerCurrentDevice(): Promise<void> {
  const userId = signedInUserId();
  if (!userId) return;
  const { data } = await supabase.auth.getSession();
  const sessionId = sessionIdOf(data.session?.access_token);
  const { error } = await supabase.from('devices').upsert({
    id: await getCurrentDeviceId(),
    user_id: userId,
    device_name: buildInfo.deviceName ?? 'Android device',
    platform: 'android',
    app_version: buildInfo.version,
    last_active_at: new Date().toISOString(),
    ...(sessionId && { auth_session_id: sessionId }),
  });
  if (error)
    throw new Error(`Could not register this device: ${error.message}`, {
      cause: error,
    });
}

const deviceRow = rowShape('device', {
  id: text,
  user_id: text,
  device_name: nullable(text),
  platform: nullable(text),
  app_version: nullable(text),
  last_active_at: nullable(text),
  created_at: text,
  revoked_at: nullable(text),
});

export type Device = {
  id: string;
  userId: string;
  deviceName: string;
  platform: string;
  appVersion: string | null;
  lastActiveAt: string | null;
  createdAt: string;
  revokedAt: string | null;
};

const rowToDevice = (row: Row<typeof deviceRow>): Device => ({
  id: row.id,
  userId: row.user_id,
  deviceName: row.device_name ?? '',
  platform: row.platform ?? '',
  appVersion: row.app_version,
  lastActiveAt: row.last_active_at,
  createdAt: row.created_at,
  revokedAt: row.revoked_at,
});

/** Where the account is signed in; the one used last comes first. */
export async function getMyDevices(): Promise<Device[]> {
  const { data, error } = await supabase
    .from('devices')
    .select('*')
    .eq('user_id', requireUserId())
    .is('revoked_at', null)
    .order('last_active_at', { ascending: false });
  if (error) throw new Error(error.message, { cause: error });
  return deviceRow.readAll(data).map(rowToDevice);
}

export async function revokeDevice(id: string): Promise<void> {
  const { data, error } = await supabase
    .from('devices')
    .update({ revoked_at: new Date().toISOString() })
    .eq('id', id)
    .eq('user_id', requireUserId())
    .select('id');
  if (error) throw new Error(error.message, { cause: error });
  if (data.length === 0) throw new Error('This device is not yours.');
}
