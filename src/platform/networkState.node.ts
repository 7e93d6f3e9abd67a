import type { NetworkReport, NetworkState } from './networkState.types';

const listeners = new Set<(report: NetworkReport) => void>();
let online = true;

const report = (): NetworkReport => ({
  isConnected: online,
  isInternetReachable: online,
  kind: online ? 'wifi' : 'none',
});

/** For tests: what the phone believes about its network. */
export function setOnline(value: boolean): void {
  if (value === online) return;
  online = value;
  for (const listener of [...listeners]) listener(report());
}

export const networkState: NetworkState = {
  fetchAsync: async () => report(),
  onChange(listener) {
    listeners.add(listener);
    listener(report());
    return () => listeners.delete(listener);
  },
};
