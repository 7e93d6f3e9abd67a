import { networkState } from '../platform/networkState';
import type {
  ConnectionKind,
  NetworkReport,
} from '../platform/networkState.types';
import { satelliteLink } from '../platform/satelliteLink';
import { useNetworkStore } from '../store/networkStore';
import { RealtimeManager } from './RealtimeManager';

let stop: (() => void) | null = null;
/** Null while the phone is offline, undefined until it has reported. */
let way: ConnectionKind | null | undefined;

function follow({ kind, ...state }: NetworkReport): void {
  useNetworkStore.getState().setState(state);
  const before = way;
  way = isCurrentlyOnline() ? kind : null;
  // Phones also report each change of their signal.
  if (before !== undefined && way !== null && way !== before)
    RealtimeManager.reconnect().catch((error: unknown) =>
      console.warn('[Realtime] Could not connect anew:', error),
    );
}

export function startNetworkMonitor(): void {
  if (stop) return;
  const { setSatellite } = useNetworkStore.getState();
  const stops = [
    networkState.onChange(follow),
    satelliteLink.onChange(setSatellite),
  ];
  stop = () => stops.forEach((each) => each());
}

export function stopNetworkMonitor(): void {
  stop?.();
  stop = null;
  way = undefined;
}

/** Where the platform can't tell whether the internet answers, it may. */
export function isCurrentlyOnline(): boolean {
  const { isConnected, isInternetReachable } = useNetworkStore.getState();
  return isConnected === true && isInternetReachable !== false;
}

/** Only small files pass there. */
export const isOnSatellite = (): boolean =>
  useNetworkStore.getState().onSatellite;
