import NetInfo, { type NetInfoState } from '@react-native-community/netinfo';

import type { NetworkReport, NetworkState } from './networkState.types';

function report(state: NetInfoState): NetworkReport {
  const { type, isConnected, isInternetReachable } = state;
  const known = type === 'wifi' || type === 'cellular' || type === 'none';
  return {
    isConnected,
    isInternetReachable,
    kind: known ? type : 'other',
  };
}

export const networkState: NetworkState = {
  fetchAsync: async () => report(await NetInfo.fetch()),
  onChange: (listener) =>
    NetInfo.addEventListener((state) => listener(report(state))),
};
