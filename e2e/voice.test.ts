import { randomUUID } from 'node:crypto';

import type { Database } from 'libsql';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { picture } from './phone';
import { editDatabase } from './phoneDatabase';
import { button, choose, readsAfter, seen } from './talk';
import { twoInChat } from './twoInChat';

const SECONDS = 300;
const RATE = 8_000;
/** More than a chat draws at once. */
const TEXTS = 45;

/** A tone that rises and falls, as a WAV file. */
function recording(seconds: number): Buffer {
  const head = Buffer.alloc(44);
  const size = seconds * RATE;
  head.write('RIFF', 0);
  head.writeUInt32LE(36 + size, 4);
  head.write('WAVEfmt ', 8);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(RATE, 24);
  head.writeUInt32LE(RATE, 28);
  head.writeUInt16LE(1, 32);
  head.writeUInt16LE(8, 34);
  head.write('data', 36);
  head.writeUInt32LE(size, 40);
  const sound = Buffer.alloc(size);
  for (let at = 0; at < size; at += 1)
    sound[at] = 128 + 60 * Math.sin(at / 4) * Math.sin(at / RATE);
  return Buffer.concat([head, sound]);
}

/** Sends it as a document that is made a voice message on its way. */
async function sendVoice(
  page: Page,
  type: 'voice' | 'view_once_voice',
  seconds: number,
): Promise<void> {
  const changes = {
    messages: { message_type: type },
    attachments: {
      file_name: null,
      duration_ms: seconds * 1_000,
      waveform: Array.from({ length: 48 }, (_, bar) => (bar * 37) % 100),
    },
  };
  for (const [table, change] of Object.entries(changes))
    await page.route(new RegExp(`/rest/v1/${table}`), (route, request) => {
      if (request.method() !== 'POST') return route.continue();
      const row = { ...request.postDataJSON(), ...change };
      return route.continue({ postData: JSON.stringify(row) });
    });
  await button(page, 'Attach a file').click();
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    button(page, 'Document').click(),
  ]);
  await chooser.setFiles({
    name: 'note.wav',
    mimeType: 'audio/wav',
    buffer: recording(seconds),
  });
}

/** Writes on below the only message of a chat. */
function addTexts(database: Database): void {
  const note = database.prepare('SELECT * FROM messages').get() as {
    conversation_id: string;
    sender_id: string;
    created_at: string;
  };
  const add = database.prepare(
    `INSERT INTO messages (id, client_message_id, conversation_id, sender_id,
       content, created_at, sync_status) VALUES (?1, 'c-' || ?1, ?2, ?3, ?4, ?5, 'read')`,
  );
  for (let text = 1; text <= TEXTS; text += 1) {
    const at = new Date(Date.parse(note.created_at) + text).toISOString();
    const { conversation_id: chat, sender_id: sender } = note;
    add.run(randomUUID(), chat, sender, `Text ${text}`, at);
  }
}

declare global {
  var heard: HTMLMediaElement[];
}

/** Runs in the page before the application. */
function listen(): void {
  const { play } = HTMLMediaElement.prototype;
  globalThis.heard = [];
  HTMLMediaElement.prototype.play = function () {
    if (!heard.includes(this)) heard.push(this);
    return play.call(this);
  };
}

const sound = (page: Page) =>
  page.evaluate(() => {
    const { paused, currentTime, playbackRate } = heard.at(-1) ?? new Audio();
    return { paused, currentTime, playbackRate };
  });

test('a voice message is played faster, jumped in, and goes on out of sight', async () => {
  const { amal, omar } = await twoInChat();
  const refusal = amal.getByText('Don’t allow');
  await amal.addLocatorHandler(refusal, () => refusal.click());
  await sendVoice(amal, 'voice', SECONDS);
  await omar.getByTestId('chat-row').getByText('Voice message').waitFor();
  await omar.addInitScript(listen);
  await editDatabase(omar, addTexts);

  await omar.getByTestId('chat-row').click();
  const play = seen(omar.getByRole('button', { name: 'Play voice message' }));
  const newest = seen(omar.getByText(`Text ${TEXTS}`, { exact: true }));
  await newest.hover();
  await expect
    .poll(async () => {
      await omar.mouse.wheel(0, -2_000);
      return play.isVisible();
    })
    .toBe(true);
  const said = /^Amal Haddad: .*Voice message, 5:00, /;
  await omar.getByRole('article', { name: said }).waitFor();
  await play.click();
  await button(omar, 'Pause voice message').waitFor();
  await button(omar, 'Playback speed 1x').click();
  await button(omar, 'Playback speed 1.5x').waitFor();
  await picture(omar, 'voice-plays');

  const strip = omar.getByRole('slider', { name: 'Playback position' });
  const box = (await strip.boundingBox()) ?? expect.fail();
  await strip.click({ position: { x: box.width * 0.2, y: 10 } });
  await expect
    .poll(async () => (await sound(omar)).currentTime)
    .toBeGreaterThan(SECONDS * 0.19);
  // Drawn as far, the message itself would be answered.
  await omar.mouse.move(box.x + box.width * 0.2, box.y + 10);
  await omar.mouse.down();
  await omar.mouse.move(box.x + box.width * 0.75, box.y + 10, { steps: 9 });
  await omar.mouse.up();
  await expect
    .poll(async () => (await sound(omar)).currentTime)
    .toBeGreaterThan(SECONDS * 0.74);
  expect(await omar.getByText('Replying to').count()).toBe(0);

  await choose(omar.getByRole('article', { name: /Voice/ }), 'Forward');
  await omar.getByText('Forward to').waitFor();
  await readsAfter(omar, 'Message forwarded.', () =>
    button(omar, 'Amal Haddad, Chat').click(),
  );
  await button(amal, 'Play voice message').waitFor();

  await omar.mouse.move(180, 300);
  await omar.mouse.wheel(0, 9_000);
  await newest.waitFor();
  const before = await sound(omar);
  expect(before).toMatchObject({ paused: false, playbackRate: 1.5 });
  await expect
    .poll(async () => (await sound(omar)).currentTime)
    .toBeGreaterThan(before.currentTime);

  await omar.goBack();
  await expect.poll(async () => (await sound(omar)).paused).toBe(true);

  await sendVoice(amal, 'view_once_voice', 2);
  await omar.getByTestId('chat-row').getByText('View once').waitFor();
  await omar.getByTestId('chat-row').click();
  await omar.getByText('Tap to view once').click();
  // It closes by itself.
  await button(omar, 'Voice message, Opened').waitFor();
  expect(await sound(omar)).toMatchObject({ currentTime: 2, playbackRate: 1 });
});
