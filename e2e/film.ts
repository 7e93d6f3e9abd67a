import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { Page } from 'playwright-core';
import { afterAll } from 'vitest';

const folder = mkdtempSync(join(tmpdir(), 'film-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Runs in a page: how bright each point of a picture is. */
async function look(base64: string) {
  const image = new Image();
  image.src = `data:image/png;base64,${base64}`;
  await image.decode();
  const { width, height } = image;
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.drawImage(image, 0, 0);
  const { data } = context.getImageData(0, 0, width, height);
  return { width, height, greens: [...data.filter((_, at) => at % 4 === 1)] };
}

/** What another phone's camera sees when it is held over this screen. */
export async function filmOf(page: Page): Promise<string> {
  const screenshot = await page.screenshot();
  const { width, height, greens } = await page.evaluate(
    look,
    screenshot.toString('base64'),
  );
  const header = `YUV4MPEG2 W${width} H${height} F10:1 Ip A1:1 C420jpeg\nFRAME\n`;
  const noColour = Buffer.alloc((width * height) / 2, 128);
  const file = join(folder, 'screen.y4m');
  writeFileSync(
    file,
    Buffer.concat([Buffer.from(header), Buffer.from(greens), noColour]),
  );
  return file;
}
