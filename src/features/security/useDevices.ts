import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useState } from 'react';

import { useStableCallback } from '../../components/useStableCallback';
import {
  type Device,
  getCurrentDeviceId,
  getMyDevices,
} from '../../crypto/deviceService';
import { readSyncState, writeSyncState } from '../../database/dao/syncStateDao';
import { requireStill, requireUserId } from '../../services/signedInUser';
import { requireConnection } from '../../store/networkStore';

const KEY = 'devices';

async function readKnown(): Promise<Device[] | null> {
  const text = await readSyncState(KEY);
  return text === null ? null : (JSON.parse(text) as Device[]);
}

const keep = (devices: Device[]) =>
  writeSyncState(KEY, JSON.stringify(devices));

async function fetchDevices(): Promise<Device[]> {
  requireConnection();
  const userId = requireUserId();
  const devices = await getMyDevices();
  requireStill(userId);
  await keep(devices);
  return devices;
}

/**
 * Where the account is signed in. What the server said last is there at once and
 * stays without a network; null until it has said something.
 */
export function useDevices() {
  const [devices, setDevices] = useState<Device[] | null>(null);
  const [ownId, setOwnId] = useState<string | null>(null);
  const [hasFailed, setHasFailed] = useState(false);

  const reload = useCallback(async () => {
    setHasFailed(false);
    try {
      // First, or this phone would look like any other.
      setOwnId(await getCurrentDeviceId());
      const known = await readKnown();
      setDevices((shown) => shown ?? known);
      setDevices(await fetchDevices());
    } catch (error) {
      console.warn('[devices] Could not read the list of devices:', error);
      setHasFailed(true);
    }
  }, []);
  useFocusEffect(useCallback(() => void reload(), [reload]));

  // The list may have changed since the row was asked to go.
  const drop = useStableCallback((id: string) => {
    const rest = (devices ?? []).filter((device) => device.id !== id);
    setDevices(rest);
    keep(rest).catch(() => undefined); // The server doesn't list it any more.
  });

  return { devices, ownId, hasFailed, reload, drop };
}
