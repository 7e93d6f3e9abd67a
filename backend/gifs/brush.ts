/** A line with round ends, each with a radius of its own. */
export type Stroke = {
  from: [x: number, y: number];
  to: [x: number, y: number];
  radius: [from: number, to: number];
  color: string;
};

/** In the unit of strokes. */
export const SIZE = { width: 160, height: 120 };
const PIXELS_A_UNIT = 2;
export const PIXELS = {
  width: SIZE.width * PIXELS_A_UNIT,
  height: SIZE.height * PIXELS_A_UNIT,
};

export const line = (
  from: Stroke['from'],
  to: Stroke['to'],
  radius: number | Stroke['radius'],
  color: string,
): Stroke => ({
  from,
  to,
  radius: typeof radius === 'number' ? [radius, radius] : radius,
  color,
});

export const dot = (x: number, y: number, radius: number, color: string) =>
  line([x, y], [x, y], radius, color);

const BEND_PIECES = 8;

/** Leaves and arrives in the direction of `by`. */
export function bend(
  from: Stroke['from'],
  by: Stroke['from'],
  to: Stroke['to'],
  radius: number,
  color: string,
): Stroke[] {
  const at = (part: number, side: 0 | 1) =>
    (1 - part) ** 2 * from[side] +
    2 * part * (1 - part) * by[side] +
    part ** 2 * to[side];
  const points = Array.from({ length: BEND_PIECES + 1 }, (_, piece) => {
    const part = piece / BEND_PIECES;
    return [at(part, 0), at(part, 1)] as Stroke['from'];
  });
  return points
    .slice(1)
    .map((point, piece) => line(points[piece] ?? from, point, radius, color));
}

const channels = (color: string) =>
  [1, 3, 5].map((at) => parseInt(color.slice(at, at + 2), 16));

/** RGBA of a picture: the ground, and one stroke over the other. */
export function paint(ground: string, strokes: Stroke[]): Uint8Array {
  const { width, height } = PIXELS;
  const rgba = new Uint8Array(width * height * 4);
  const plain = Uint8Array.from([...channels(ground), 255]);
  for (let at = 0; at < rgba.length; at += 4) rgba.set(plain, at);
  for (const stroke of strokes) paintStroke(rgba, stroke);
  return rgba;
}

function paintStroke(rgba: Uint8Array, { from, to, radius, color }: Stroke) {
  const [x1, y1, x2, y2, r1, r2] = [...from, ...to, ...radius].map(
    (length) => length * PIXELS_A_UNIT,
  ) as [number, number, number, number, number, number];
  const [dx, dy] = [x2 - x1, y2 - y1];
  const length2 = dx * dx + dy * dy || 1;
  const ink = channels(color);
  const reach = Math.max(r1, r2) + 1;
  const { width, height } = PIXELS;
  const left = Math.max(0, Math.floor(Math.min(x1, x2) - reach));
  const right = Math.min(width, Math.ceil(Math.max(x1, x2) + reach));
  const top = Math.max(0, Math.floor(Math.min(y1, y2) - reach));
  const bottom = Math.min(height, Math.ceil(Math.max(y1, y2) + reach));
  for (let y = top; y < bottom; y += 1)
    for (let x = left; x < right; x += 1) {
      const along = ((x - x1) * dx + (y - y1) * dy) / length2;
      const part = Math.min(1, Math.max(0, along));
      const away = Math.hypot(x - x1 - part * dx, y - y1 - part * dy);
      // Half a pixel of soft edge.
      const cover = Math.min(1, r1 + part * (r2 - r1) - away + 0.5);
      if (cover <= 0) continue;
      const at = (y * width + x) * 4;
      ink.forEach((value, channel) => {
        const below = rgba[at + channel] ?? 0;
        rgba[at + channel] = below + (value - below) * cover;
      });
    }
}
