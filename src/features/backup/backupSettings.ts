/*
 * Stores the choices for automatic backups as rows of text and turns them back into typed values.
 * Reading puts a default in place of a value it doesn't know, so callers need no checks of their
 * own. Each setter goes straight to the database and nothing is held in memory. The settings that
 * are read are then handed to the network check before a backup or a restore goes on.
 */
import {
  readSyncStates,
  removeSyncState,
  writeSyncState,
} from '../../database/dao/syncStateDao';
import { networkState } from '../../platform/networkState';

const FREQUENCIES = ['daily', 'weekly', 'monthly', 'manual', 'off'] as const;

export type BackupFrequency = (typeof FREQUENCIES)[number];
export type BackupNetwork = 'wifi' | 'any';
export type BackupScope = 'chats' | 'media';

export type BackupSettings = {
  frequency: BackupFrequency;
  network: BackupNetwork;
  scope: BackupScope;
  includeVideos: boolean;
};

const FREQUENCY_KEY = 'auto_backup_every';
/** How an earlier release noted "off". */
const FORMER_OFF_KEY = 'auto_backup_off';
const NETWORK_KEY = 'auto_backup_network';
const SCOPE_KEY = 'auto_backup_scope';
const VIDEOS_KEY = 'auto_backup_videos';

/** They lie in the database: a restored backup brings its own. */
export async function getBackupSettings(): Promise<BackupSettings> {
  const stored = await readSyncStates([
    FREQUENCY_KEY,
    FORMER_OFF_KEY,
    NETWORK_KEY,
    SCOPE_KEY,
    VIDEOS_KEY,
  ]);
  const isOff = stored[FORMER_OFF_KEY] !== undefined;
  // A frequency that is stored wins over the former mark: with 'weekly' and the mark both there,
  // the result is 'weekly'. With the mark alone it is 'off', with neither 'daily'.
  return {
    frequency:
      FREQUENCIES.find((each) => each === stored[FREQUENCY_KEY]) ??
      (isOff ? 'off' : 'daily'),
    network: stored[NETWORK_KEY] === 'any' ? 'any' : 'wifi',
    scope: stored[SCOPE_KEY] === 'media' ? 'media' : 'chats',
    includeVideos: stored[VIDEOS_KEY] === '1',
  };
}

export async function setBackupFrequency(
  frequency: BackupFrequency,
): Promise<void> {
  // Written before the mark goes: if the second step fails, the new value already wins. The other
  // way round, "off" could turn into 'daily' in between.
  await writeSyncState(FREQUENCY_KEY, frequency);
  await removeSyncState(FORMER_OFF_KEY);
}

export const setBackupNetwork = (network: BackupNetwork): Promise<void> =>
  writeSyncState(NETWORK_KEY, network);

export const setBackupScope = (scope: BackupScope): Promise<void> =>
  writeSyncState(SCOPE_KEY, scope);

export const setIncludeVideos = (isIncluded: boolean): Promise<void> =>
  isIncluded ? writeSyncState(VIDEOS_KEY, '1') : removeSyncState(VIDEOS_KEY);

/** For what runs by itself: a tap on "Back up" holds on any network. */
export async function networkAllowsBackup({
  network,
}: BackupSettings): Promise<boolean> {
  try {
    const { isConnected, kind } = await networkState.fetchAsync();
    // Only a clear false counts as offline; while the connection is still unknown, the kind
    // decides.
    if (isConnected === false || kind === 'none') return false;
    return network === 'any' || kind === 'wifi';
  } catch {
    // Without a known network, Wi-Fi can't be promised, so only 'any' goes on.
    return network === 'any';
  }
}
