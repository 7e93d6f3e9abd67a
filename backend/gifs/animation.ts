import { applyPalette, GIFEncoder, quantize } from 'gifenc';

import { paint, PIXELS } from './brush';
import type { Scene } from './scenes';

const FRAMES = 20;
const FRAME_MS = 80;
const COLORS = 48;

/** A GIF that repeats for ever. */
export function animate({ ground, draw }: Scene): Uint8Array<ArrayBuffer> {
  const frames = Array.from({ length: FRAMES }, (_, frame) =>
    paint(ground, draw(frame / FRAMES)),
  );
  const palette = quantize(frames[FRAMES / 4] ?? new Uint8Array(), COLORS);
  const gif = GIFEncoder();
  for (const frame of frames)
    gif.writeFrame(applyPalette(frame, palette), PIXELS.width, PIXELS.height, {
      palette: frame === frames[0] ? palette : undefined,
      delay: FRAME_MS,
    });
  gif.finish();
  return gif.bytes();
}
