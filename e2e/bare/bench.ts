import type { Page, Request } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';

import { middleOf, within } from '../../test/measure';
import { noteFirstSight } from '../firstSight';
import { openPhoneInUse, pause, type PhoneInUse } from '../phoneInUse';

const STARTS = 7;

let phone: PhoneInUse;
let page: Page;
let home: string;

beforeAll(async () => {
  phone = await openPhoneInUse({ watch: () => undefined });
  page = phone.page;
  home = new URL('/', phone.bareUrl).href;
  await page.addInitScript(
    noteFirstSight,
    '[data-testid=chat-row], [data-testid=bare-row]',
  );
}, 300_000);

afterAll(() => phone?.close());

/** Until the first row of a chat can be seen. */
async function start(address: string): Promise<number> {
  await page.goto('about:blank');
  await pause(1_500);
  await page.goto(address);
  await page.waitForFunction(() => globalThis.shownAt);
  return page.evaluate(() => globalThis.shownAt ?? NaN);
}

async function compare(
  name: string,
  measure: (address: string) => Promise<number>,
  { limit = 1.5, bareUrl = phone.bareUrl } = {},
): Promise<void> {
  const own: number[] = [];
  const bare: number[] = [];
  // In turns, so that the machine is as busy for both.
  for (let count = 0; count < STARTS; count += 1) {
    bare.push(await measure(bareUrl));
    own.push(await measure(home));
  }
  console.info(`${name}: ${middleOf(own)} against ${middleOf(bare)}`);
  within(`${name} / bare`, middleOf(own) / middleOf(bare), limit);
}

/** As after an update: the browser has nothing of it yet. */
const forgetPrograms = () => phone.devtools.send('Network.clearBrowserCache');

test('the chats come as soon as a bare list', async () => {
  const withOwnDatabase = `${phone.bareUrl}#own`;
  await start(withOwnDatabase); // It fills that.
  await phone.slowDown();
  await compare('start until the chats', start);
  await compare('start beside a small database', start, {
    bareUrl: withOwnDatabase,
  });
  await compare('the first one after an update', async (address) => {
    await forgetPrograms();
    return start(address);
  });
  await phone.speedUp();
});

/** Until the chats stand, with nothing in the browser yet. */
async function megabytesSent(address: string): Promise<number> {
  await forgetPrograms();
  const requests: Request[] = [];
  const note = (request: Request) => void requests.push(request);
  page.on('requestfinished', note);
  await start(address);
  page.off('requestfinished', note);
  let bytes = 0;
  for (const request of requests)
    if (request.url().startsWith(home)) {
      bytes += (await request.sizes()).responseBodySize;
    }
  return bytes / 1_000_000;
}

test('little is sent until then, also where all takes longer', async () => {
  await compare('megabytes sent until the chats', megabytesSent, {
    limit: 1.45,
  });
  await phone.slowDown();
  await compare('the same on a busy machine', megabytesSent, {
    limit: 1.45,
  });
  await phone.speedUp();
});
