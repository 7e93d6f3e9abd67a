/** Newer bundles of the application's script, published between releases. */
export interface UpdateService {
  isAvailable: boolean;
  /** Where the build gets its bundles; null when it gets none. */
  channel: string | null;
  /** Null while the bundle runs that came with the build. */
  runningUpdateId: string | null;
  /** When the running bundle was made, where that is known. */
  runningUpdateMadeAt: Date | null;
  /** A newer bundle is on the phone and waits for the next start. */
  isUpdatePending(): boolean;
  /** Returns the function that ends the subscription. */
  onUpdatePending(listener: () => void): () => void;
  /** Brings a newer bundle onto the phone. True when there was one. */
  fetchNewerAsync(): Promise<boolean>;
  /** Null: the build's own channel. */
  setChannel(channel: string | null): void;
}
