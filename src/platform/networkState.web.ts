import type { NetworkReport, NetworkState } from './networkState.types';

// A browser knows only whether it is online; the server is asked by using it.
const report = (): NetworkReport => ({
  isConnected: navigator.onLine,
  isInternetReachable: navigator.onLine ? null : false,
  // What a computer fetches rarely costs by the byte.
  kind: navigator.onLine ? 'wifi' : 'none',
});

export const networkState: NetworkState = {
  fetchAsync: async () => report(),
  onChange(listener) {
    const tell = () => listener(report());
    window.addEventListener('online', tell);
    window.addEventListener('offline', tell);
    tell();
    return () => {
      window.removeEventListener('online', tell);
      window.removeEventListener('offline', tell);
    };
  },
};
