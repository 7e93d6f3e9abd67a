import type { Database } from 'libsql';
import type { Page } from 'playwright-core';

import { sendFiles } from './longUse';
import { mediaFolder } from './mediaFolder';

export type Photo = { name: string; preview: string };

const WIDTH = 1_600;
const HEIGHT = 1_200;

/** Runs in the page. Each photo is another one, with all the detail of a camera's. */
async function draw(
  folder: FileSystemDirectoryHandle,
  { count, width, height }: { count: number; width: number; height: number },
): Promise<Photo[]> {
  const canvas = new OffscreenCanvas(width, height);
  const small = new OffscreenCanvas(320, (320 * height) / width);
  const [pen, smallPen] = [canvas.getContext('2d'), small.getContext('2d')];
  if (!pen || !smallPen) throw new Error('The browser draws nothing');
  const photos: Photo[] = [];
  for (let number = 0; number < count; number += 1) {
    const sky = pen.createLinearGradient(0, 0, width, height);
    sky.addColorStop(0, `hsl(${number * 37} 70% 60%)`);
    sky.addColorStop(1, `hsl(${number * 37 + 90} 60% 30%)`);
    pen.fillStyle = sky;
    pen.fillRect(0, 0, width, height);
    for (let leaf = 0; leaf < 3_000; leaf += 1) {
      pen.fillStyle = `hsl(${leaf % 360} 50% 50% / 0.3)`;
      const [x, y] = [Math.random() * width, Math.random() * height];
      pen.fillRect(x, y, 30 * Math.random(), 30 * Math.random());
    }
    smallPen.drawImage(canvas, 0, 0, small.width, small.height);
    const jpeg = { type: 'image/jpeg', quality: 0.7 };
    const name = `photo-${number}.jpg`;
    const file = await folder.getFileHandle(name, { create: true });
    const stream = await file.createWritable();
    await stream.write(await canvas.convertToBlob(jpeg));
    await stream.close();
    const preview = await small.convertToBlob({ ...jpeg, quality: 0.5 });
    const bytes = new Uint8Array(await preview.arrayBuffer());
    photos.push({ name, preview: btoa(String.fromCharCode(...bytes)) });
  }
  return photos;
}

/** Puts files into the phone's media folder. The application has to start anew. */
export async function takePhotos(page: Page, count: number): Promise<Photo[]> {
  await page.goto(new URL('/favicon.ico', page.url()).href);
  const folder = await mediaFolder(page);
  return folder.evaluate(draw, { count, width: WIDTH, height: HEIGHT });
}

/** Makes photos of the newest messages of a chat. */
export const sendPhotos = (
  database: Database,
  conversationId: string,
  photos: Photo[],
): void =>
  sendFiles(
    database,
    conversationId,
    photos.map(({ name, preview }) => ({
      ...{ type: 'image', name, mimeType: 'image/jpeg' },
      ...{ width: WIDTH, height: HEIGHT, thumbnail: preview },
    })),
  );
