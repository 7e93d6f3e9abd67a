import { onSignOut } from '../services/signOutHooks';
import { isDrawable } from '../utils/isDrawable';

export type OpenedPicture = HTMLImageElement | HTMLCanvasElement;

/** On a cheap phone each takes some 3 MB. */
const MOST_READY = 6;

/** By their names, the last wanted last. Null: not until somebody has opened it. */
const ready = new Map<string, Promise<OpenedPicture> | null>();
const forgetAll = () => ready.clear();
onSignOut(forgetAll);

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

async function openForWindow(address: string): Promise<HTMLCanvasElement> {
  const picture = await open(address);
  const canvas = document.createElement('canvas');
  const across = innerWidth / picture.width;
  const down = innerHeight / picture.height;
  const scale = Math.min(1, devicePixelRatio * Math.min(across, down));
  drawPicture(canvas, picture, scale);
  // In a larger window it would be blurred.
  addEventListener('resize', forgetAll);
  return canvas;
}

function prepare(name: string, address: string): Promise<OpenedPicture> {
  const opening = openForWindow(address);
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
