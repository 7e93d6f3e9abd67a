/** Longer than any video: cut there, it goes to its end. */
export const WHOLE_VIDEO_MS = 86_400_000;

/** In whole milliseconds. */
export type VideoCut = {
  startMs: number;
  /** What lies beyond the video's length is its end. */
  endMs: number;
  keepSound: boolean;
};

/** An MP4 file in the cache folder. */
export type CutVideo = { uri: string; durationMs: number; byteSize: number };

export interface VideoCutter {
  /** False where videos can only be sent as they are. */
  isSupported: boolean;
  /**
   * Writes a new file that holds nothing else of the video: no moment before or
   * after, and no sound that wasn't to be kept. Nothing is left of it when it
   * fails or is stopped.
   */
  cutAsync(uri: string, cut: VideoCut, signal: AbortSignal): Promise<CutVideo>;
}
