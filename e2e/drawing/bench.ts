import { build } from 'esbuild';
import type { Page } from 'playwright-core';
import { test } from 'vitest';

import { root } from '../../scripts/steps.mjs';
import type { PhotoDrawing } from '../../src/platform/photoPainter.types';
import { middleOf, within } from '../../test/measure';
import { openPhone } from '../phone';

const ADDRESS = 'http://localhost/';
const RUNS = 7;

type Doors = typeof import('../../src/platform/photoPainter.web') &
  typeof import('../../src/platform/blobAddresses.web');
declare const doors: Doors;

const drawing: PhotoDrawing = {
  shown: { width: 360, height: 270 },
  strokes: Array.from({ length: 20 }, (_, stroke) => ({
    d: `M0.0,0.0${' L90.5,40.0 L250.0,99.5'.repeat(50)} L360.0,${stroke}.0`,
    color: '#FF3B5C',
    width: 9,
  })),
  labels: [
    {
      ...{ lines: ['شارع الحمراء', 'الساعة 5'], isRtl: true, color: '#FFFFFF' },
      ...{ x: 90, y: 90, width: 180, fontSize: 30, lineHeight: 42 },
    },
  ],
};

async function bundled(contents: string): Promise<string> {
  const { outputFiles } = await build({
    stdin: { contents, resolveDir: `${root}/src/platform`, loader: 'ts' },
    resolveExtensions: ['.web.ts', '.ts'],
    bundle: true,
    write: false,
    globalName: 'doors',
  });
  return outputFiles[0]?.text ?? '';
}

/** A page that has nothing but the doors that draw on photos. */
async function openPainter(): Promise<Page> {
  const { page } = await openPhone({ address: 'about:blank' });
  const script = await bundled(
    `export * from './photoPainter'; export * from './blobAddresses.web';`,
  );
  const worker = await bundled(`import './imageWorker';`);
  await page.route(`${ADDRESS}**`, (route) =>
    route.request().url() === ADDRESS
      ? route.fulfill({ contentType: 'text/html', body: '<!doctype html>' })
      : route.fulfill({ contentType: 'text/javascript', body: worker }),
  );
  await page.goto(ADDRESS);
  await page.addScriptTag({ content: script });
  return page;
}

/** Runs in the page: how long both take, in turns. */
async function draw({
  drawing,
  runs,
}: {
  drawing: PhotoDrawing;
  runs: number;
}) {
  const [width, height] = [4_000, 3_000];
  const canvas = new OffscreenCanvas(width, height);
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('The browser draws nothing');
  for (let leaf = 0; leaf < 20_000; leaf += 1) {
    pen.fillStyle = `hsl(${leaf % 360} 50% 50%)`;
    const [x, y] = [Math.random() * width, Math.random() * height];
    pen.fillRect(x, y, 90 * Math.random(), 90 * Math.random());
  }
  const photo = await canvas.convertToBlob({ type: 'image/jpeg' });
  const uri = doors.addressOf(photo);
  const quality = 0.92;

  async function bare(): Promise<void> {
    const image = await createImageBitmap(photo);
    const canvas = new OffscreenCanvas(width, height);
    const pen = canvas.getContext('2d');
    pen?.drawImage(image, 0, 0);
    image.close();
    pen?.scale(width / drawing.shown.width, height / drawing.shown.height);
    for (const { d } of drawing.strokes) pen?.stroke(new Path2D(d));
    await canvas.convertToBlob({ type: 'image/jpeg', quality });
  }
  const timeOf = async (job: () => Promise<unknown>) => {
    const since = performance.now();
    await job();
    return performance.now() - since;
  };
  const ratios: number[] = [];
  for (let run = 0; run < runs; run += 1) {
    const plain = await timeOf(bare);
    const own = await timeOf(() =>
      doors.photoPainter.paintAsync({ uri, quarterTurns: 0 }, drawing, {
        longestSide: 4_096,
        quality,
      }),
    );
    ratios.push(own / plain);
  }
  return ratios;
}

test('a drawing is on a photo of 12 megapixels soon', async () => {
  const page = await openPainter();
  const ratios = await page.evaluate(draw, { drawing, runs: RUNS });
  within('drawing on a photo, own / bare', middleOf(ratios), 1.5);
});
