// Draws the application's icons and the picture of its start from the brand's
// outlines: npx tsx scripts/make-icons.mts
import { mkdir } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';

import { chromium } from 'playwright-core';

import { BUBBLE, BUBBLE_LETTER } from '../src/components/brand/shapes.ts';
import { findBrowser } from './browser.mjs';

const folder = fileURLToPath(new URL('../assets/icons', import.meta.url));

const INDIGO = ['#5652E0', '#3A36DB', '#2C29B3'];

const gradient = `
  <linearGradient id="indigo" x1="0" y1="0" x2="1" y2="1">
    <stop offset="0" stop-color="${INDIGO[0]}"/>
    <stop offset="0.55" stop-color="${INDIGO[1]}"/>
    <stop offset="1" stop-color="${INDIGO[2]}"/>
  </linearGradient>`;

const ground = '<rect width="100" height="100" fill="url(#indigo)"/>';

/** In the middle of a picture of 100 by 100; the bubble itself is 84 of 96. */
const centred = (side: number, drawing: string) => {
  const scale = side / 84;
  return `<g transform="translate(${50 - 48 * scale} ${50 - 47 * scale}) scale(${scale})">${drawing}</g>`;
};

const white = `<path fill="#FFFFFF" fill-rule="evenodd" d="${BUBBLE}${BUBBLE_LETTER}"/>`;
const coloured = `<path fill="url(#indigo)" d="${BUBBLE}"/><path fill="#FFFFFF" d="${BUBBLE_LETTER}"/>`;

const pictures: [name: string, pixels: number, drawing: string][] = [
  ['icon', 1024, ground + centred(56, white)],
  // Phones cut their own shapes out of these two and move them.
  ['adaptive-foreground', 1024, centred(40, white)],
  ['adaptive-background', 512, ground],
  // Android takes its outline alone, and colours it.
  ['notification', 96, centred(92, white)],
  ['splash', 512, centred(84, coloured)],
  ['splash-dark', 512, centred(84, white)],
  ['favicon', 64, centred(96, coloured)],
];

const browser = await chromium.launch({
  executablePath: await findBrowser(),
  args: ['--no-sandbox'],
});
await mkdir(folder, { recursive: true });
for (const [name, pixels, drawing] of pictures) {
  const page = await browser.newPage({
    viewport: { width: pixels, height: pixels },
  });
  await page.setContent(
    `<style>body { margin: 0 } svg { display: block }</style>
     <svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">
       <defs>${gradient}</defs>${drawing}
     </svg>`,
  );
  await page.screenshot({
    path: `${folder}/${name}.png`,
    omitBackground: true,
  });
  await page.close();
}
await browser.close();
