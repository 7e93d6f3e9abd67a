/*
 * Moves an exported WhatsApp chat into a chat of this application and checks how both sides see
 * it. Each test builds a small zip, hands it over through the file chooser or by dropping it, and
 * picks which of the old names is the mover's. From then on the other side is watched: a contact
 * gets the messages by themselves, a group sees them under their old names, and a stranger has to
 * tap first.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';

import { keepContact, newGroup } from '../test/people';
import { exportedLine, writeExport } from '../test/whatsAppExport';
import { clientOf } from './clientOf';
import { drop } from './drop';
import { picture } from './phone';
import { button, choose, seen, write } from './talk';
import { twoInChat } from './twoInChat';

/**
 * Months count from zero, so this is the first of May, at six in the evening local time.
 */
const EVENING = new Date(2019, 4, 1, 18);
const TALK = [
  exportedLine(EVENING, 'Amal', 'Are you up?'),
  exportedLine(EVENING, 'Abu Sami', 'نعم، بعد الساعة ٨ 👨‍👩‍👧'),
].join('\n');

/**
 * The zip is read into memory, so the folder may go when the test ends. This has to be called
 * inside a running test, to which the removal is tied.
 */
async function archiveOf(content: string) {
  const folder = mkdtempSync(join(tmpdir(), 'export-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const name = 'WhatsApp Chat with Omar.zip';
  const path = join(folder, name);
  await writeExport(path, [{ name: '_chat.txt', content }]);
  return { name, mimeType: 'application/zip', buffer: readFileSync(path) };
}

const said = (page: Page, text: string) =>
  seen(page.getByText(text, { exact: true })).first();
const card = (page: Page) =>
  seen(page.getByRole('button', { name: /^Chat moved from WhatsApp/ }));

/** On the side on which a person's own words stand. */
async function isOwn(page: Page, text: string): Promise<boolean> {
  // The middle of the text decides: at a width of 400, a box from 250 to 350 has its middle at
  // 300, beyond 200, and counts as own. Text without a box counts as not own.
  const box = await said(page, text).boundingBox();
  const width = page.viewportSize()?.width ?? 0;
  return box !== null && box.x + box.width / 2 > width / 2;
}

async function dropInto(
  page: Page,
  chat: RegExp,
  file: Awaited<ReturnType<typeof archiveOf>>,
): Promise<void> {
  // Dropped on the page as a whole, so the dialog has to ask for the chat.
  await drop(page.locator('body'), { files: [file] });
  await page
    .getByRole('dialog', { name: 'Move WhatsApp chat into…' })
    .getByRole('button', { name: chat })
    .click();
}

async function moveAs(page: Page, name: string): Promise<void> {
  await page.getByRole('radio', { name }).click();
  await button(page, 'Move').click();
}

test('two read their old chat above the new one, until its card is deleted', async () => {
  const { amal, omar } = await twoInChat();
  const [amalsAccount, omarsAccount] = await Promise.all([
    clientOf(amal),
    clientOf(omar),
  ]);
  // Makes the two known to each other; between strangers the card would wait for a tap, as in the
  // last test.
  await keepContact(omarsAccount, amalsAccount);
  await write(amal, 'Here we are');
  await omar.getByTestId('chat-row').click();
  await said(omar, 'Here we are').waitFor();

  await button(amal, 'Chat options').click();
  await button(amal, 'Move chat from WhatsApp').click();
  await picture(amal, 'moved-steps');
  // Waiting starts before the click that opens the chooser, so the event is not missed.
  const choosing = amal.waitForEvent('filechooser');
  await button(amal, 'Choose file').click();
  // What Omar is fetching never arrives before he closes the page.
  await omar.route('**/storage/v1/**', () => undefined);
  await (await choosing).setFiles(await archiveOf(TALK));
  await amal.getByText(/messages from .*2019/).waitFor();
  await picture(amal, 'moved-sheet');
  await moveAs(amal, 'Amal');

  await card(omar).waitFor();
  const address = omar.url();
  await omar.close();
  // The blocked route belonged to the closed page, so this one can fetch what the other did not
  // get. It shares the context and with it Omar's account.
  const again = await omar.context().newPage();
  await again.goto(address);
  // The same two lines are expected on opposite sides: what is Amal's own on her phone is the
  // other's on his.
  for (const [page, own, others] of [
    [amal, 'Are you up?', 'نعم، بعد الساعة ٨ 👨‍👩‍👧'],
    [again, 'نعم، بعد الساعة ٨ 👨‍👩‍👧', 'Are you up?'],
  ] as const) {
    await said(page, own).waitFor();
    expect(await isOwn(page, own)).toBe(true);
    expect(await isOwn(page, others)).toBe(false);
  }
  await picture(amal, 'moved-chat');
  await picture(again, 'moved-chat-peer');

  await choose(card(amal), 'Delete');
  await amal
    .getByText(/old messages/)
    .last()
    .waitFor();
  await picture(amal, 'moved-delete');
  await button(amal, 'Delete for everyone').click();
  for (const page of [amal, again])
    await said(page, 'Are you up?').waitFor({ state: 'detached' });
  // The new message stays, so the deletion took the old chat and nothing beside it.
  await said(again, 'Here we are').waitFor();
});

test('a group reads an old chat under its old names, and new messages below it', async () => {
  const { amal, omar } = await twoInChat();
  await newGroup(await clientOf(amal), 'Harbour', [await clientOf(omar)]);
  // A text without a single exported line is turned down.
  await dropInto(amal, /Harbour/, await archiveOf('Milk'));
  await amal.getByText(/^This file is not a WhatsApp chat/).waitFor();
  await button(amal, 'Cancel').click();
  // 64 MiB of spaces shrink to a small zip, so the refusal has to come from the unpacked length.
  const bomb = exportedLine(EVENING, 'Amal', ' '.repeat(64 * 1024 ** 2));
  await dropInto(amal, /Harbour/, await archiveOf(bomb));
  await amal.getByText(/^This chat is too long to be moved/).waitFor();
  await button(amal, 'Cancel').click();

  // Somebody's clock was wrong.
  const late = exportedLine(new Date(3000, 4, 20), 'Layla', 'Good night');
  await dropInto(amal, /Harbour/, await archiveOf(`${TALK}\n${late}`));
  await moveAs(amal, 'Amal');
  await card(amal).waitFor();
  await write(amal, 'Who brings bread?');
  await omar.getByText('Harbour').click();
  await said(omar, 'Good night').waitFor();
  for (const name of ['Abu Sami', 'Layla']) await said(omar, name).waitFor();
  // Both boxes are measured on Omar's page, where a larger `y` is further down. The old message is
  // dated to the year 3000, so sorting by date alone would put it below the new one.
  const [old, recent] = await Promise.all(
    ['Good night', 'Who brings bread?'].map((text) =>
      said(omar, text).boundingBox(),
    ),
  );
  expect(recent!.y).toBeGreaterThan(old!.y);
  await picture(omar, 'moved-group');
});

test("a stranger's old chat waits until its card is tapped", async () => {
  const { amal, omar } = await twoInChat();
  await dropInto(amal, /Omar Darwish/, await archiveOf(TALK));
  await moveAs(amal, 'Amal');
  await omar.getByTestId('chat-row').click();
  await omar.getByText('Tap to open').waitFor();
  // Counted after the card asks for a tap, so the old messages have had their chance to appear.
  expect(await said(omar, 'Are you up?').count()).toBe(0);
  await picture(omar, 'moved-stranger');
  await card(omar).click();
  await said(omar, 'Are you up?').waitFor();
});
