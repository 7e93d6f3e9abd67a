import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useEffect, useState } from 'react';

import { onBackOnline, requireConnection } from '../../store/networkStore';
import {
  getBackupPassphrase,
  lastAutoBackupAt,
  lastBackupSize,
} from './autoBackup';
import {
  canOpenWithoutSecret,
  type CloudBackup,
  getRecoveryCode,
  listCloudBackups,
} from './backupService';
import { type BackupSettings, getBackupSettings } from './backupSettings';
import { cloudMediaSummary } from './mediaCopies';

/** What this phone knows by itself. */
export type PhoneState = {
  settings: BackupSettings;
  hasPassphrase: boolean;
  lastBackupAt: string | null;
  lastSize: number | null;
  recoveryCode: string | null;
};

export type ListedBackup = CloudBackup & {
  /** This phone has its key. */
  opensByItself: boolean;
};

export const needsCode = ({ kind, opensByItself }: ListedBackup): boolean =>
  kind === 'recovery' && !opensByItself;

/** What the server has. */
export type CloudState = { backups: ListedBackup[]; mediaBytes: number };

async function readPhone(): Promise<PhoneState> {
  const [settings, passphrase, lastBackupAt, lastSize, recoveryCode] =
    await Promise.all([
      getBackupSettings(),
      getBackupPassphrase(),
      lastAutoBackupAt(),
      lastBackupSize(),
      getRecoveryCode(),
    ]);
  return {
    settings,
    hasPassphrase: passphrase !== null,
    lastBackupAt,
    lastSize,
    recoveryCode,
  };
}

async function readCloud(): Promise<CloudState> {
  requireConnection();
  const [backups, media] = await Promise.all([
    listCloudBackups().then((listed) =>
      Promise.all(
        listed.map(async (backup) => ({
          ...backup,
          opensByItself: await canOpenWithoutSecret(backup).catch(() => false),
        })),
      ),
    ),
    cloudMediaSummary().catch(() => null),
  ]);
  return { backups, mediaBytes: media?.bytes ?? 0 };
}

/** What can't be read again stays as it was. */
function useRead<State>(read: () => Promise<State>) {
  const [state, setState] = useState<State | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const reload = useCallback(async () => {
    setHasFailed(false);
    try {
      setState(await read());
    } catch (error) {
      console.warn('[Backup] Could not load the backup settings:', error);
      setHasFailed(true);
    }
  }, [read]);
  return { state, setState, hasFailed, reload };
}

export function useBackupState() {
  const phone = useRead(readPhone);
  const cloud = useRead(readCloud);
  const { reload: reloadPhone } = phone;
  const { reload: reloadCloud } = cloud;
  const reload = useCallback(async () => {
    await Promise.all([reloadPhone(), reloadCloud()]);
  }, [reloadPhone, reloadCloud]);
  useFocusEffect(useCallback(() => void reload(), [reload]));
  useEffect(() => onBackOnline(() => void reloadCloud()), [reloadCloud]);
  return { phone, cloud, reload };
}
