import { fileURLToPath } from 'node:url';

import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { mediaFolder } from './mediaFolder';
import { picture } from './phone';
import { button, seen } from './talk';
import { offerFiles, twoInChat } from './twoInChat';

// What cuts videos can also make them and look into them.
const TOOLS = fileURLToPath(
  new URL(
    '../node_modules/mediabunny/dist/bundles/mediabunny.cjs',
    import.meta.url,
  ),
);
declare const Mediabunny: typeof import('mediabunny');

const SECONDS = 60;
/** Each second has a colour: so much red for its tens, so much green for the rest. */
const RED = 40;
const GREEN = 25;

/** With sound, and a whole picture every five seconds, between two of which it is cut. */
async function film(page: Page): Promise<Buffer> {
  await page.addScriptTag({ path: TOOLS });
  const content = await page.evaluate(
    async ({ SECONDS, RED, GREEN }) => {
      const canvas = new OffscreenCanvas(160, 120);
      const pen = canvas.getContext('2d');
      if (!pen) throw new Error('The browser draws nothing');
      const target = new Mediabunny.BufferTarget();
      const output = new Mediabunny.Output({
        format: new Mediabunny.Mp4OutputFormat(),
        target,
      });
      const quality = new Mediabunny.Quality('high');
      const pictures = new Mediabunny.CanvasSource(canvas, {
        codec: 'vp9',
        quality,
        keyFrameInterval: 5,
      });
      const sound = new Mediabunny.AudioBufferSource({
        codec: 'opus',
        quality,
      });
      output.addVideoTrack(pictures);
      output.addAudioTrack(sound);
      await output.start();
      const sampleRate = 48_000;
      const noise = new AudioBuffer({ length: sampleRate, sampleRate });
      noise.copyToChannel(new Float32Array(sampleRate).fill(0.1), 0);
      for (let second = 0; second < SECONDS; second += 1) {
        const tens = Math.floor(second / 10);
        pen.fillStyle = `rgb(${tens * RED} ${(second % 10) * GREEN} 0)`;
        pen.fillRect(0, 0, canvas.width, canvas.height);
        for (const part of [0, 0.2, 0.4, 0.6, 0.8])
          await pictures.add(second + part, 0.2);
        await sound.add(noise);
      }
      await output.finalize();
      let text = '';
      for (const byte of new Uint8Array(target.buffer ?? []))
        text += String.fromCharCode(byte);
      return btoa(text);
    },
    { SECONDS, RED, GREEN },
  );
  return Buffer.from(content, 'base64');
}

/** All that is in the only video of a phone, shown or not. */
async function contentOf(page: Page) {
  await page.addScriptTag({ path: TOOLS });
  return (await mediaFolder(page)).evaluate(
    async (folder, { RED, GREEN }) => {
      for await (const handle of folder.values()) {
        if (!(handle instanceof FileSystemFileHandle)) continue;
        const input = new Mediabunny.Input({
          source: new Mediabunny.BlobSource(await handle.getFile()),
          formats: Mediabunny.ALL_FORMATS,
        });
        const tracks = await input.getTracks();
        const track = await input.getPrimaryVideoTrack();
        if (!track) continue;
        const seconds = new Set<number>();
        const pen = new OffscreenCanvas(1, 1).getContext('2d');
        for await (const frame of new Mediabunny.VideoSampleSink(
          track,
        ).samples()) {
          pen?.drawImage(frame.toCanvasImageSource(), 0, 0, 1, 1);
          const [red = 0, green = 0] = pen?.getImageData(0, 0, 1, 1).data ?? [];
          seconds.add(Math.round(red / RED) * 10 + Math.round(green / GREEN));
          frame.close();
        }
        return {
          tracks: tracks.map(({ type }) => type),
          seconds: [...seconds],
        };
      }
      return null;
    },
    { RED, GREEN },
  );
}

/** Along the strip, by a part of its length. */
async function drag(handle: Locator, by: number): Promise<void> {
  await handle.hover();
  const box = await handle.boundingBox();
  if (!box) throw new Error('It is gone');
  const { mouse } = handle.page();
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  await mouse.down();
  await mouse.move(x + by * 300, y, { steps: 5 });
  await mouse.up();
}

/** Sends fifteen seconds of the film that lies in the gallery, without sound. */
async function sendPart(page: Page): Promise<void> {
  await button(page, 'Video').click();
  const end = (name: string) => page.getByLabel(`${name} of the video`);
  await drag(end('Start'), 22.4 / SECONDS);
  await drag(end('End'), (37.4 - SECONDS) / SECONDS);
  await seen(page.getByText(/^0:15 • /)).waitFor();
  await seen(page.getByRole('switch', { name: 'Send without sound' })).click();
  await button(page, 'Send video to Omar Darwish').click();
}

test('of a minute fifteen seconds go out without sound, and nothing else', async () => {
  const { amal, omar } = await twoInChat();

  const buffer = await film(amal);
  await offerFiles(amal, { name: 'film.mp4', mimeType: 'video/mp4', buffer });

  // Closed while it still works, it sends nothing.
  let goOn = () => {};
  const isClosed = new Promise<void>((resolve) => (goOn = resolve));
  await amal.context().route(/mediaWorker/, async (route) => {
    await isClosed;
    await route.continue();
  });
  await sendPart(amal);
  await picture(amal, 'trimmer');
  await button(amal, 'Cancel').click();
  goOn();

  await button(amal, 'Attach a file').click();
  await sendPart(amal);
  await omar.getByTestId('chat-row').click();
  await seen(omar.getByText('0:15')).waitFor();
  await expect
    .poll(() => contentOf(omar))
    .toEqual({
      tracks: ['video'],
      seconds: Array.from({ length: 16 }, (_, place) => 22 + place),
    });
  expect(await button(omar, 'Open video').count()).toBe(1);
});
