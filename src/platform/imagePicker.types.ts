import type { SharedFile } from './sharedContent.types';

export type PickedMedia = {
  uri: string;
  kind: 'image' | 'video';
  width: number | null;
  height: number | null;
  /** Of a video. */
  durationMs: number | null;
  /** 0 when not reported. */
  byteSize: number;
  mimeType: string;
  /** A small JPEG in Base64, where one was at hand. */
  thumbnail?: string | null;
};

/** The system lost the way back from its picker; only a restart mends it. */
export class PickerLostError extends Error {}

/** The system's picker and camera. */
export interface ImagePicker {
  /** Null when the person backs out. */
  pickAsync(kinds: PickedMedia['kind'][]): Promise<PickedMedia | null>;
  /**
   * Photos and videos in the order in which they were chosen; none when the person
   * backs out. Nothing is copied: one that can't be read keeps no other back.
   * Not every picker counts: there may be more than the limit.
   */
  pickSeveralAsync(limit: number): Promise<SharedFile[]>;
  /** Null when the person backs out. */
  captureAsync(kind: 'photo' | 'video'): Promise<PickedMedia | null>;
}
