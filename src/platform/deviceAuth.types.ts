/** The lock of the phone itself: fingerprint or face, else PIN or pattern. */
export interface DeviceAuth {
  /** Whether the phone has a lock of any kind. */
  isSetUpAsync(): Promise<boolean>;
  /** False when the person gave up or wasn't recognised. */
  authenticateAsync(ask: { prompt: string; cancel: string }): Promise<boolean>;
}
