import type {
  ConnectionKind,
  NetworkReport,
  NetworkState,
} from './networkState.types';

const listeners = new Set<(report: NetworkReport) => void>();
let kind: ConnectionKind = 'wifi';

const report = (): NetworkReport => ({
  isConnected: kind !== 'none',
  isInternetReachable: kind !== 'none',
  kind,
});

/** For tests: what the phone believes about its network. */
export function setNetwork(value: ConnectionKind): void {
  if (value === kind) return;
  kind = value;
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
