export type Recorded = {
  durationMs: number;
  /** How loud it was, in decibels up to 0, from its beginning to its end. */
  levels: number[];
};

export interface OpenRecorder {
  /** How long it has recorded, in milliseconds. */
  duration(): number;
  /**
   * Ends it, and tells at once what was heard. `makeAsync` completes the file; when
   * it fails, as on a full phone, it can be called again.
   */
  finish(): Recorded & { makeAsync: () => Promise<void> };
  /** Ends it and leaves no file. */
  discardAsync(): Promise<void>;
}

export interface Recorder {
  /**
   * Returns once the microphone records. `onLost`: it does no longer, as when it
   * was unplugged; what was recorded until then can still be finished.
   */
  startAsync(uri: string, onLost: () => void): Promise<OpenRecorder>;
  /**
   * Makes a file of what an end of the application has left of a recording. Null
   * when that is nothing.
   */
  recoverAsync(uri: string): Promise<Recorded | null>;
  /** The file, and whatever else lies here of it. */
  removeAsync(uri: string): Promise<void>;
}
