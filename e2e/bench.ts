import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';

import type { Page } from 'playwright-core';
import { afterAll, beforeAll, inject, test } from 'vitest';

import { buildForAndroid, testServer } from '../scripts/build.mjs';
import { serveApplication } from '../scripts/serve.mjs';
import { buildForBrowser, root } from '../scripts/steps.mjs';
import { middleOf, within } from '../test/measure';
import { buildBare } from './bare/serveBeside';
import { noteFirstSight } from './firstSight';
import { openLine } from './line';
import { openPhone, slowDown } from './phone';
import { openPhoneOnDisk } from './phoneOnDisk';
import { signUp } from './signUp';

const STARTS = 5;

let folder: string;
let application: { url: string; close: () => void };

beforeAll(async () => {
  folder = await buildForBrowser();
  const backendUrl = inject('backendUrl');
  application = await serveApplication({ folder, port: 0, backendUrl });
}, 300_000);

afterAll(() => application?.close());

/** From calling up the address until this can be seen. */
async function timeUntil(page: Page, selector: string): Promise<number> {
  await page.addInitScript(noteFirstSight, selector);
  await slowDown(page);
  const times: number[] = [];
  for (let count = 0; count < STARTS; count += 1) {
    await page.goto(application.url);
    await page.waitForFunction(() => 'shownAt' in globalThis);
    times.push(await page.evaluate(() => shownAt ?? NaN));
  }
  return middleOf(times);
}

test('the first screen comes soon', async () => {
  const address = application.url;
  const { page } = await openPhone({ address });
  const signIn = await timeUntil(page, '[data-testid=login-phone]');
  within('start to sign-in', signIn, 900, 'ms');

  const { page: member } = await openPhone({ address });
  await signUp(member, 'Rania Saleh');
  const chats = await timeUntil(member, '[role=tab]');
  within('start to the chats of a signed-in person', chats, 1_300, 'ms');
});

test('another account comes as soon without a network as with one', async () => {
  const line = await openLine(inject('backendUrl'));
  const { url, close } = await serveApplication({
    folder,
    port: 0,
    backendUrl: line.url,
  });
  const page = await openPhoneOnDisk(url);
  const openAccounts = async () => {
    await page.getByRole('tab', { name: 'Settings' }).click();
    await page.getByRole('button', { name: 'Accounts' }).click();
  };
  await signUp(page, 'Amal Haddad');
  await openAccounts();
  await page.getByTestId('accounts-add').click();
  await signUp(page, 'Omar Saleh');

  await page.addInitScript(noteFirstSight, '[role=tab]');
  await slowDown(page);
  const names = ['Amal Haddad', 'Omar Saleh'];
  async function switchAccount(): Promise<number> {
    const [next = ''] = names;
    names.reverse();
    await openAccounts();
    const loaded = page.waitForEvent('domcontentloaded');
    const since = Date.now();
    await page.getByRole('button', { name: next, exact: true }).click();
    await loaded;
    await page.waitForFunction(() => 'shownAt' in globalThis);
    return page.evaluate(
      (from) => performance.timeOrigin + (shownAt ?? NaN) - from,
      since,
    );
  }
  async function timeWhen(state: Parameters<typeof line.set>[0]) {
    line.set(state);
    return switchAccount();
  }
  const usual: number[] = [];
  const cut: number[] = [];
  const hanging: number[] = [];
  for (let count = 0; count < STARTS; count += 1) {
    // Right after each other, so that the machine is as busy for all three.
    const time = await timeWhen('works');
    usual.push(time);
    cut.push((await timeWhen('is cut')) / time);
    hanging.push((await timeWhen('hangs')) / time);
  }
  close();
  line.close();
  within('switch of accounts', middleOf(usual), 3_500, 'ms');
  within('without a network / with one', middleOf(cut), 1.5);
  within('with one that hangs / with one', middleOf(hanging), 1.5);
});

const filesIn = (folder: string) =>
  readdirSync(folder)
    .filter((name) => /\.(js|hbc)$/.test(name))
    .map((name) => readFileSync(join(folder, name)));

/** In megabytes, by what they are for. */
function scriptSizes(web: string, android: string): Record<string, number> {
  const page = readFileSync(join(web, 'index.html'), 'utf8');
  const [, first = ''] = /src="([^"]+\.js)"/.exec(page) ?? [];
  const sizeOf = (contents: Buffer[]) =>
    contents.reduce((sum, { length }) => sum + length, 0) / 1_000_000;
  return {
    // It is sent compressed.
    'sent until sign-in': sizeOf([gzipSync(readFileSync(join(web, first)))]),
    'all scripts in the browser': sizeOf(
      filesIn(join(web, '_expo/static/js/web')),
    ),
    'the script on Android': sizeOf(
      filesIn(join(android, '_expo/static/js/android')),
    ),
  };
}

test('how large the application is', async () => {
  await buildForAndroid(testServer);
  const own = scriptSizes(folder, join(root, 'dist/android'));
  const bare = scriptSizes(await buildBare('web'), await buildBare('android'));
  for (const [name, size] of Object.entries(own))
    console.info(
      `${name}: ${size.toFixed(2)} MB (a bare application ${bare[name]?.toFixed(2)})`,
    );
});
