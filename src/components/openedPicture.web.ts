import { onSignOut } from '../services/signOutHooks';
import { isDrawable } from '../utils/isDrawable';

export type OpenedPicture = HTMLImageElement | HTMLCanvasElement;

/** On a cheap phone each takes some 3 MB. */
const MOST_READY = 6;

/** By their names, the last wanted last. Null: not until somebody has opened it. */
const ready = new Map<string, Promise<OpenedPicture> | null>();
onSignOut(() => ready.clear());

/** A page would draw an image before anybody knows how large it is. */
async function open(address: string): Promise<HTMLImageElement> {
  const picture = new Image();
  await new Promise((resolve, reject) => {
    picture.onload = resolve;
    picture.onerror = () => reject(new Error('Not a picture'));
    picture.src = address;
  });
  if (!isDrawable(picture)) throw new Error('Too large');
  await picture.decode();
  return picture;
}

export function drawPicture(
  canvas: HTMLCanvasElement,
  picture: OpenedPicture,
  scale: number,
): void {
  canvas.width = Math.max(1, Math.round(picture.width * scale));
  canvas.height = Math.max(1, Math.round(picture.height * scale));
  const context = canvas.getContext('2d');
  if (!context) throw new Error('The browser gives no drawing surface');
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
}

/** To see all of it sharply on this screen, however the window is turned or enlarged. */
export function wholeScale({ width, height }: OpenedPicture): number {
  const fitting = (across: number, down: number) =>
    Math.min(across / width, down / height);
  const largest = Math.max(
    fitting(screen.width, screen.height),
    fitting(screen.height, screen.width),
  );
  return Math.min(1, devicePixelRatio * largest);
}

async function openWhole(address: string): Promise<HTMLCanvasElement> {
  const picture = await open(address);
  const canvas = document.createElement('canvas');
  drawPicture(canvas, picture, wholeScale(picture));
  return canvas;
}

function prepare(name: string, address: string): Promise<OpenedPicture> {
  const opening = openWhole(address);
  ready.set(name, opening);
  opening.catch(() => {
    if (ready.get(name) === opening) ready.set(name, null);
  });
  return opening;
}

export async function openPicture(
  address: string,
  name = address,
): Promise<OpenedPicture> {
  if (!ready.has(name)) return open(address);
  return ready.get(name) ?? prepare(name, address);
}

/**
 * Somebody may want to see it whole soon. Without an address it isn't fetched for
 * that, but stays ready once it was opened.
 */
export function keepReady(name: string, address: string | null): void {
  const known = ready.get(name) ?? null;
  ready.delete(name);
  ready.set(name, known);
  if (!known && address !== null) void prepare(name, address);
  const [oldest = name] = ready.keys();
  if (ready.size > MOST_READY) ready.delete(oldest);
}
