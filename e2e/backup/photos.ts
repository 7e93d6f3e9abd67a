import type { Page } from 'playwright-core';
import { expect, vi } from 'vitest';

import { done } from '../../test/people';
import { runJob } from '../../test/runJob';
import { patience } from '../../test/patience.mts';
import { coloursOf, takePictures } from '../cameraRoll';
import { clientOf } from '../clientOf';
import { mediaFolder } from '../mediaFolder';
import { button, seen } from '../talk';
import { offerFiles } from '../twoInChat';

type Colour = 'red' | 'blue' | 'lime';

/** Sends one from the open chat, which is in English. */
export async function sendPhoto(
  page: Page,
  colour: Colour | 'yellow',
): Promise<void> {
  const cells = seen(page.getByRole('button', { name: /^(Photo|Video)$/ }));
  // A phone that knows its photos offers them at once.
  const choice = button(page, 'Choose').or(cells.first());
  await button(page, 'Attach a file').click();
  await choice.waitFor();
  if ((await cells.count()) === 0) {
    await page.keyboard.press('Escape');
    await offerFiles(page, await takePictures(page, 'yellow'));
  }
  await expect.poll(() => coloursOf(cells)).toContain(colour);
  await cells.nth((await coloursOf(cells)).indexOf(colour)).click();
  await seen(page.getByRole('button', { name: /^Send (photo|video) to / }))
    .first()
    .click();
}

/** Those of the open chat, the newest last. Videos stand there with a preview. */
export const photosIn = async (page: Page, label: string) =>
  (await coloursOf(button(page, label))).toReversed();

/** The server keeps no file that everybody has. */
export async function letGoOfFiles(member: Page): Promise<void> {
  const { client } = await clientOf(member);
  await vi.waitUntil(
    async () => {
      await runJob('expire stored media');
      await runJob('storage and media requests');
      const kept = client
        .from('attachments')
        .select('id')
        .is('storage_deleted_at', null);
      return (await done(kept)).length === 0;
    },
    { ...patience.expect.poll, interval: 1_000 },
  );
}

/** The colours of the photos that lie on the phone, without those in `losing`. */
async function readFiles(page: Page, losing?: Colour): Promise<string[]> {
  const folder = await mediaFolder(page);
  return folder.evaluate(async (files, lost) => {
    const pen = new OffscreenCanvas(1, 1).getContext('2d');
    if (!pen) throw new Error('The browser draws nothing');
    const colours: string[] = [];
    for await (const [name, handle] of files.entries()) {
      if (!name.endsWith('.jpg')) continue;
      const file = await (handle as FileSystemFileHandle).getFile();
      pen.drawImage(await createImageBitmap(file), 0, 0, 1, 1);
      const parts = [...pen.getImageData(0, 0, 1, 1).data].slice(0, 3);
      const colour =
        ['red', 'lime', 'blue'][parts.indexOf(Math.max(...parts))] ?? '';
      if (colour === lost) await files.removeEntry(name);
      else colours.push(colour);
    }
    return colours.sort();
  }, losing);
}

export const filesOn = (page: Page) => readFiles(page);

/** As if something had deleted the file behind the application's back. */
export const losePhoto = (page: Page, colour: Colour) =>
  readFiles(page, colour);
