import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { SMALL_PHONE } from '../phone';
import { button } from '../talk';
import { offerFiles, twoInChat } from '../twoInChat';

const PHOTO = { width: 3_000, height: 4_000, red: 0x20 };
/** A part of the screen where nothing but the photo is. */
const PART = { x: 20, y: 100, width: 270, height: 360 };
/** Where a line runs straight down, from its middle to beside it. */
const EDGE = { x: 60, y: 200, width: 20 };

async function takePhoto(page: Page): Promise<Buffer> {
  const jpeg = await page.evaluate(({ width, height, red }) => {
    const canvas = Object.assign(document.createElement('canvas'), {
      width,
      height,
    });
    const pen = canvas.getContext('2d');
    if (!pen) throw new Error('The browser draws nothing');
    pen.fillStyle = `rgb(${red} 64 96)`;
    pen.fillRect(0, 0, width, height);
    return canvas.toDataURL('image/jpeg').split(',')[1] ?? '';
  }, PHOTO);
  return Buffer.from(jpeg, 'base64');
}

type Sight = {
  /** What the sender saw in this part, as PNG in Base64. */
  screen: string;
  part: typeof PART;
  edge: typeof EDGE;
  photo: typeof PHOTO;
  size: typeof SMALL_PHONE;
};

/** Runs in the page of who got the photo. */
async function compare({ screen, part, edge, photo, size }: Sight) {
  const came = [...document.querySelectorAll('img')].find(
    ({ naturalWidth }) => naturalWidth === photo.width,
  );
  if (!came) return 'nothing came';
  const seen = new Image();
  seen.src = `data:image/png;base64,${screen}`;
  await seen.decode();

  const scale = photo.width / size.width;
  const top = (size.height - photo.height / scale) / 2;
  /** How red each point is. */
  function reds(draw: (pen: OffscreenCanvasRenderingContext2D) => void) {
    const canvas = new OffscreenCanvas(part.width, part.height);
    const pen = canvas.getContext('2d');
    if (!pen) throw new Error('The browser draws nothing');
    pen.imageSmoothingQuality = 'high';
    draw(pen);
    const { data } = pen.getImageData(0, 0, part.width, part.height);
    return data.filter((_, at) => at % 4 === 0);
  }
  const sent = reds((pen) => pen.drawImage(seen, 0, 0));
  const small = reds((pen) => {
    const [width, height] = [photo.width / scale, photo.height / scale];
    pen.drawImage(came, -part.x, top - part.y, width, height);
  });
  const across = reds((pen) =>
    pen.drawImage(came, -edge.x * scale, (top - edge.y) * scale),
  ).slice(0, edge.width * scale);

  const sum = (numbers: number[]) => numbers.reduce((all, one) => all + one, 0);
  const drawn = sum([...sent].map((red) => Math.abs(red - photo.red)));
  const moved = sum([...sent].map((red, at) => Math.abs(red - small[at]!)));
  const isBetween = (red: number) => red > photo.red + 30 && red < 225;
  return {
    /** One point to the side makes it 0.3. */
    looksTheSame: moved / drawn < 0.25,
    isSharp: [...across].filter(isBetween).length <= 4,
  };
}

test('a drawing arrives as it stood on the screen, and sharper', async () => {
  const { amal, omar } = await twoInChat();

  const buffer = await takePhoto(amal);
  const file = { name: 'photo.jpg', mimeType: 'image/jpeg', buffer };
  await offerFiles(amal, file);
  await button(amal, 'Photo').click();

  await button(amal, 'Draw').click();
  await amal.mouse.move(EDGE.x, 130);
  await amal.mouse.down();
  await amal.mouse.move(EDGE.x, 330, { steps: 10 });
  await amal.mouse.move(250, 430, { steps: 10 });
  await amal.mouse.up();
  await button(amal, 'Draw').click();

  await button(amal, 'Add text').click();
  const words = amal.getByPlaceholder('Add text');
  await words.fill('نلتقي في شارع الحمراء الساعة 5 مساء');
  await amal.getByText('Done', { exact: true }).click();
  await words.waitFor({ state: 'detached' });
  await amal.getByRole('switch', { name: 'HD quality' }).click();
  const screen = (await amal.screenshot({ clip: PART })).toString('base64');
  // All around: it is painted into the photo with the first turn.
  const send = button(amal, 'Send photo to Omar Darwish');
  for (let half = 0; half < 2; half += 1) {
    await button(amal, 'Rotate').dblclick();
    await expect.poll(() => send.isEnabled()).toBe(true);
  }
  await send.click();

  await omar.getByTestId('chat-row').click();
  const sight = { screen, part: PART, edge: EDGE, photo: PHOTO };
  await expect
    .poll(() => omar.evaluate(compare, { ...sight, size: SMALL_PHONE }))
    .toEqual({ looksTheSame: true, isSharp: true });
});
