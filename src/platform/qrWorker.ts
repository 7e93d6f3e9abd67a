/** Runs beside the page, where looking for a code holds up no frame. */
import { decodeQR, type DecodeOpts } from 'qr/decode.js';

export type QrOrder = { image: ImageBitmap | VideoFrame; isPhoto: boolean };
/** Null when no code is found. */
export type QrAnswer = string | null;

/** The next frame of a camera comes soon; a photo is all there is. */
const PATIENT: DecodeOpts = { effort: Infinity, timeLimit: 3_000 };

function read({ image, isPhoto }: QrOrder): QrAnswer {
  const [width, height] =
    'displayWidth' in image
      ? [image.displayWidth, image.displayHeight]
      : [image.width, image.height];
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d', { willReadFrequently: true });
  context?.drawImage(image, 0, 0);
  image.close();
  const pixels = context?.getImageData(0, 0, width, height);
  try {
    return pixels ? decodeQR(pixels, isPhoto ? PATIENT : {}) : null;
  } catch {
    return null;
  }
}

self.onmessage = ({ data }: MessageEvent<QrOrder>) =>
  self.postMessage(read(data) satisfies QrAnswer);
