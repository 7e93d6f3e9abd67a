/*
 * Measures what a file of 200 MB costs a phone, once coming and once leaving: the longest frame,
 * the memory added and, for the upload, the time against a plain one. The file is written once
 * before the tests and goes with its folder afterwards. In both tests the page is slowed down
 * before frames and memory are watched, and `longestFrame` is read in the page once the transfer
 * is over. The memory is that of the browsers, sampled from outside the page.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { Page } from 'playwright-core';
import { afterAll, beforeAll, inject, test } from 'vitest';

import { newChatPhone } from '../../test/chatPhone';
import { within } from '../../test/measure';
import { watchFrames } from '../frames';
import { mediaFolder } from '../mediaFolder';
import { browserMemory } from '../memory';
import { slowDown } from '../phone';
import { pause } from '../phoneInUse';
import { openPhoneOnDisk } from '../phoneOnDisk';
import { serveBuild } from '../serveBuild';
import { signUp } from '../signUp';
import { button, findByUsername, write } from '../talk';

/**
 * At the speed of the line below this takes 16 seconds.
 */
const VIDEO_BYTES = 200_000_000;
const PARTS = 4;
/** 100 Mbit/s. */
const LINE_BYTES_A_SECOND = 12_500_000;
/** About as long as the video takes. */
const REST_MS = 20_000;

const folder = mkdtempSync(join(tmpdir(), 'video-'));
const video = join(folder, 'holiday.mp4');
let application: { url: string; close: () => void };

beforeAll(async () => {
  // The bytes are one word repeated, not a film that plays; the tests depend on the length.
  writeFileSync(video, Buffer.alloc(VIDEO_BYTES, 'holiday'));
  application = await serveBuild();
}, 300_000);
afterAll(() => {
  // Not yet set if the build could not be served; the folder is still removed then.
  application?.close();
  rmSync(folder, { recursive: true });
});

/**
 * Until the server has the whole file; the time in milliseconds. Frames are
 * watched once the chat shows it.
 */
async function send(page: Page): Promise<number> {
  await button(page, 'Attach a file').click();
  // The wait has to begin before the click, or the event could pass unheard.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    button(page, 'Document').click(),
  ]);
  // The row in `attachments` is taken as the end of the upload. Listening starts before the file
  // is chosen, so a quick answer is not missed.
  const attached = page.waitForResponse(
    (answer) =>
      answer.url().includes('/rest/v1/attachments') &&
      answer.request().method() === 'POST',
    { timeout: 300_000 },
  );
  const since = performance.now();
  await chooser.setFiles(video);
  await pause(2_000);
  await page.evaluate(watchFrames);
  await attached;
  return performance.now() - since;
}

/** The same bytes over the same line, as they are. */
async function sendPlain(page: Page): Promise<number> {
  const input = await page.evaluateHandle(() =>
    Object.assign(document.createElement('input'), { type: 'file' }),
  );
  await input.setInputFiles(video);
  // This function runs in the page and cannot see the constants here, so the address and the
  // number of parts are handed over.
  return input.evaluate(
    async ({ files }, { url, parts }) => {
      const file = files?.[0] ?? new File([], '');
      const part = file.size / parts;
      const since = performance.now();
      // Four parts of 50 MB, at 0, 50, 100 and 150 million, each sent after the one before has
      // been answered.
      for (let at = 0; at < file.size; at += part)
        // Refused once all is there, as nobody is signed in.
        await fetch(`${url}/storage/v1/object/documents/none/${at}`, {
          method: 'POST',
          headers: { apikey: 'any' },
          body: file.slice(at, at + part),
        });
      return performance.now() - since;
    },
    { url: inject('backendUrl'), parts: PARTS },
  );
}

/** Runs in the page: whether the folder holds a file of this length. */
async function isIn(
  folder: FileSystemDirectoryHandle,
  size: number,
): Promise<boolean> {
  // The name must have exactly one dot: `a.mp4` counts, `a.mp4.part` does not. The exact size
  // rules out a file that is still growing. An entry that vanishes while being read ends the
  // search with false, and the caller asks again.
  try {
    for await (const entry of folder.values())
      if (
        entry instanceof FileSystemFileHandle &&
        /^[^.]+\.\w+$/.test(entry.name)
      )
        if ((await entry.getFile()).size === size) return true;
  } catch {
    // It is being moved.
  }
  return false;
}

/** In MiB: the most that is added until the returned function is called. */
function watchMemory(): () => number {
  // Starting the peak at the first reading keeps the result from going below zero: 300 MiB before
  // and 350 at most give 50.
  const before = browserMemory();
  let peak = before;
  const timer = setInterval(() => {
    peak = Math.max(peak, browserMemory());
  }, 500);
  return () => {
    clearInterval(timer);
    return peak - before;
  };
}

test('a long video comes without holding anything up', async () => {
  const page = await openPhoneOnDisk(application.url);
  const { username } = await signUp(page, 'Omar Saleh');
  // With automatic downloads off, the video stays away until it is tapped, so the watching can
  // begin first.
  await page.goto(`${application.url}/settings/storage`);
  await page.getByTestId('auto-download-videos').click();
  await page.getByText('Never').click();
  await page.goto(application.url);

  const peer = await newChatPhone('peer');
  const { data } = await peer.app.supabase.rpc('search_profiles', {
    search_term: username,
  });
  const chat = await peer.app.openDirectConversation(data[0].id);
  await peer.sendFile(chat, readFileSync(video), {
    messageType: 'video',
    mimeType: 'video/mp4',
  });
  await page.getByTestId('chat-row').click();
  const tile = page.getByRole('button', { name: 'Open video' });
  await tile.getByText('MB').waitFor({ timeout: 300_000 });
  peer.end();

  const files = await mediaFolder(page);
  await slowDown(page);
  // Lets the page settle, so that the first memory reading is not taken in the middle of earlier
  // work.
  await pause(3_000);
  const memory = watchMemory();
  await page.evaluate(watchFrames);
  await tile.click();
  while (!(await files.evaluate(isIn, VIDEO_BYTES))) await pause(500);
  const longest = await page.evaluate(() => longestFrame);
  within('longest frame while a long video comes', longest, 50, 'ms');
  within('memory while a long video comes', memory(), 64, 'MiB');
});

test('a long video leaves without holding anything up', async () => {
  const peer = await newChatPhone('peer');
  const username = `peer.${peer.number.slice(-8)}`;
  await peer.app.supabase.rpc('complete_profile_setup', {
    new_username: username,
    new_display_name: 'Omar',
  });
  const page = await openPhoneOnDisk(application.url);
  await signUp(page, 'Rania Saleh');
  await findByUsername(page, username, 'Omar');
  await write(page, 'Here it comes');
  // The peer has to have the message before it ends.
  await page.getByLabel('Delivered').waitFor();
  peer.end();
  const refusal = page.getByText('Don’t allow');
  await page.addLocatorHandler(refusal, () => refusal.click());

  // Only the upload is held to the line's speed; -1 leaves the download without a limit.
  const line = await page.context().newCDPSession(page);
  await line.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 0,
    downloadThroughput: -1,
    uploadThroughput: LINE_BYTES_A_SECOND,
  });
  // Both uploads go over the same slowed line, so the ratio shows what sealing adds: if the plain
  // one takes 16 seconds, 1.2 allows 19.2.
  const plain = await sendPlain(page);
  within('upload of 200 MB, sealed / plain', (await send(page)) / plain, 1.2);

  // After use the browser tidies the page's memory up, which costs frames too.
  await slowDown(page);
  await page.evaluate(watchFrames);
  await pause(REST_MS);
  // Printed for comparison with the figure below, and not held to a limit.
  const atRest = await page.evaluate(() => longestFrame);
  console.info(`longest frame at rest: ${Math.round(atRest)} ms`);
  const memory = watchMemory();
  await send(page);
  const longest = await page.evaluate(() => longestFrame);
  within('longest frame while a long video leaves', longest, 50, 'ms');
  within('memory while a long video leaves', memory(), 64, 'MiB');
});
