import { create } from 'zustand';

type NetworkState = {
  /** Null until the platform has reported. */
  isConnected: boolean | null;
  /** Null while the platform can't tell. */
  isInternetReachable: boolean | null;
  onSatellite: boolean;
  /** When the connection last came back; 0 when it never went. */
  backOnlineAt: number;
  setState: (
    state: Partial<Pick<NetworkState, 'isConnected' | 'isInternetReachable'>>,
  ) => void;
  setSatellite: (onSatellite: boolean) => void;
  markBackOnline: () => void;
};

export const useNetworkStore = create<NetworkState>()((set) => ({
  isConnected: null,
  isInternetReachable: null,
  onSatellite: false,
  backOnlineAt: 0,
  setState: (state) => set(state),
  setSatellite: (onSatellite) => set({ onSatellite }),
  markBackOnline: () => set({ backOnlineAt: Date.now() }),
}));

type Signal = 'none' | 'satellite' | 'usual';

/** Not known yet is not offline. */
export const signalOf = (network: NetworkState): Signal => {
  const { isConnected, isInternetReachable, onSatellite } = network;
  if (isConnected === false || isInternetReachable === false) return 'none';
  return onSatellite ? 'satellite' : 'usual';
};

/** Calls back whenever the connection has come back, until the returned function is called. */
export const onBackOnline = (callBack: () => void): (() => void) =>
  useNetworkStore.subscribe(({ backOnlineAt }, before) => {
    if (backOnlineAt !== before.backOnlineAt) callBack();
  });

/** A request would try again and again first, with somebody waiting. */
export function requireConnection(): void {
  if (useNetworkStore.getState().isConnected === false)
    throw new Error('The phone is offline');
}
