/** A wire counts as Wi-Fi: its bytes cost nothing either. */
export type ConnectionKind = 'wifi' | 'cellular' | 'other' | 'none';

export type NetworkReport = {
  isConnected: boolean | null;
  /** Null while the platform can't tell. */
  isInternetReachable: boolean | null;
  kind: ConnectionKind;
};

export interface NetworkState {
  fetchAsync(): Promise<NetworkReport>;
  /** Reports once at the start and then at each change. */
  onChange(listener: (report: NetworkReport) => void): () => void;
}
