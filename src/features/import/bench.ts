import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';

import { watchFrames } from '../../../e2e/frames';
import { browserMemory } from '../../../e2e/memory';
import { slowDown } from '../../../e2e/phone';
import { pause } from '../../../e2e/phoneInUse';
import { serveBuild } from '../../../e2e/serveBuild';
import { button } from '../../../e2e/talk';
import { twoInChat } from '../../../e2e/twoInChat';
import { middleOf, within } from '../../../test/measure';
import { exportedChat, writeExport } from '../../../test/whatsAppExport';

const MESSAGES = 40_000;
const ARCHIVE_BYTES = 500_000_000;
const READINGS = 5;

const folder = mkdtempSync(join(tmpdir(), 'export-'));
const archive = join(folder, 'WhatsApp Chat with Omar.zip');
let application: { url: string; close: () => void };
let page: Page;

beforeAll(async () => {
  const content = exportedChat(MESSAGES);
  const chat = { name: 'WhatsApp Chat with Omar.txt', content };
  await writeExport(archive, [chat], { mediaBytes: ARCHIVE_BYTES });
  application = await serveBuild();
  page = (await twoInChat({ address: application.url })).amal;
}, 300_000);

afterAll(() => {
  application?.close();
  rmSync(folder, { recursive: true });
});

/** From choosing the archive to the question, in milliseconds. */
async function read(): Promise<number> {
  await button(page, 'Chat options').click();
  await button(page, 'Move chat from WhatsApp').click();
  const choosing = page.waitForEvent('filechooser');
  await button(page, 'Choose file').click();
  const chooser = await choosing;
  await page.evaluate(watchFrames);
  const since = performance.now();
  await chooser.setFiles(archive);
  await page.getByText('Which name is you?').waitFor();
  return performance.now() - since;
}

test('an exported chat of 500 MB is read at once', async () => {
  await pause(3_000);
  await slowDown(page);
  const before = browserMemory();
  let most = before;
  const watching = setInterval(() => {
    most = Math.max(most, browserMemory());
  }, 100);
  const times: number[] = [];
  const frames: number[] = [];
  for (let reading = 0; reading < READINGS; reading += 1) {
    times.push(await read());
    frames.push(await page.evaluate(() => longestFrame));
    // The browser takes its time to give back what the first one has used.
    clearInterval(watching);
    await button(page, 'Cancel').click();
    await pause(1_000);
  }
  within('choosing an archive to the question', middleOf(times), 3_000, 'ms');
  within('longest frame while it is read', middleOf(frames), 250, 'ms');
  within('memory while it is read', most - before, 100, 'MiB');
});
