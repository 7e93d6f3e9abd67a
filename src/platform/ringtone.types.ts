export interface Ringtone {
  /** Fails when the browser lets no sound out before the person has touched the page. */
  playAsync(): Promise<void>;
  close(): void;
}

/** The application's own sound for calls, which begins anew until it is closed. */
export type OpenRingtone = () => Ringtone;
