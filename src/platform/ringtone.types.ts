export interface Ringtone {
  /** Where a browser lets no sound out yet, it begins when the page is touched. */
  playAsync(): Promise<void>;
  close(): void;
}

/** The application's own sound for calls, which begins anew until it is closed. */
export type OpenRingtone = () => Ringtone;
