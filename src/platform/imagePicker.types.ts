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
};

/** The system lost the way back from its picker; only a restart mends it. */
export class PickerLostError extends Error {}

/** The system's picker and camera; null when the person backs out. */
export interface ImagePicker {
  pickImageAsync(): Promise<PickedMedia | null>;
  captureAsync(kind: 'photo' | 'video'): Promise<PickedMedia | null>;
}
