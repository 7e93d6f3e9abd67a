import { randomUUID } from 'node:crypto';

import type { Database } from 'libsql';
import type { Page } from 'playwright-core';

export type Photo = { name: string; preview: string };

const WIDTH = 1_600;
const HEIGHT = 1_200;

/** Runs in the page. Each photo is another one, with all the detail of a camera's. */
async function draw({
  count,
  width,
  height,
}: {
  count: number;
  width: number;
  height: number;
}): Promise<Photo[]> {
  const root = await navigator.storage.getDirectory();
  const documents = await root.getDirectoryHandle('documents', {
    create: true,
  });
  const folder = await documents.getDirectoryHandle('wendral-media', {
    create: true,
  });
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
  return page.evaluate(draw, { count, width: WIDTH, height: HEIGHT });
}

/** Makes photos of the newest messages of a chat. */
export function sendPhotos(
  database: Database,
  conversationId: string,
  photos: Photo[],
): void {
  const messages = database
    .prepare(
      `SELECT id, created_at FROM messages WHERE conversation_id = ?
       ORDER BY created_at DESC LIMIT ?`,
    )
    .all(conversationId, photos.length) as { id: string; created_at: string }[];
  for (const [place, { name, preview }] of photos.entries()) {
    const message = messages[place];
    if (!message) return;
    database
      .prepare(
        `UPDATE messages SET message_type = 'image', content = NULL,
           reply_to_message_id = NULL WHERE id = ?`,
      )
      .run(message.id);
    database
      .prepare(
        `INSERT INTO attachments (id, message_id, conversation_id, storage_bucket,
           storage_path, mime_type, byte_size, width, height, thumbnail,
           encryption_version, key_epoch, cipher_nonce, local_uri, copy_acked,
           created_at)
         VALUES (?, ?, ?, 'chat-media', ?, 'image/jpeg', 300000, ?, ?, ?, 1, 1,
           'nonce', ?, 1, ?)`,
      )
      .run(
        randomUUID(),
        message.id,
        conversationId,
        `somebody/${name}`,
        WIDTH,
        HEIGHT,
        preview,
        `opfs:///documents/wendral-media/${name}`,
        message.created_at,
      );
  }
}
