import { networkState } from '../platform/networkState';
import { useNetworkStore } from '../store/networkStore';

let stop: (() => void) | null = null;

export function startNetworkMonitor(): void {
  stop ??= networkState.onChange(({ isConnected, isInternetReachable }) =>
    useNetworkStore.getState().setState({ isConnected, isInternetReachable }),
  );
}

export function stopNetworkMonitor(): void {
  stop?.();
  stop = null;
}

/** Where the platform can't tell whether the internet answers, it may. */
export function isCurrentlyOnline(): boolean {
  const { isConnected, isInternetReachable } = useNetworkStore.getState();
  return isConnected === true && isInternetReachable !== false;
}
