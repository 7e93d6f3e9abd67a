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

export type PickRequest = { kinds: PickedMedia['kind'][]; limit: number };

/** The system's picker and camera. */
export interface ImagePicker {
  /** In the order in which they were chosen; none when the person backs out. */
  pickAsync(request: PickRequest): Promise<PickedMedia[]>;
  /** Null when the person backs out. */
  captureAsync(kind: 'photo' | 'video'): Promise<PickedMedia | null>;
}
