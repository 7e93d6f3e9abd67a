import type { Page } from 'playwright-core';
import { expect } from 'vitest';

import { newGroup } from '../../test/people';
import { clientOf } from '../clientOf';
import { newPhone, type PhoneSettings } from '../phone';
import { moveIn } from '../signUp';
import { button } from '../talk';
import { twoInChat } from '../twoInChat';

declare global {
  /** Those of the page, the newest last. */
  var connections: RTCPeerConnection[];
}

/** Runs in the page. */
function keepConnections(): void {
  globalThis.connections = [];
  globalThis.RTCPeerConnection = class extends RTCPeerConnection {
    constructor(settings?: RTCConfiguration) {
      super(settings);
      globalThis.connections.push(this);
    }
  };
}

/** Lets the page call, and tests look at what comes in, also after a restart. */
export async function readyToCall(page: Page): Promise<void> {
  await page.context().grantPermissions(['microphone', 'camera']);
  await page.addInitScript(keepConnections);
  await page.evaluate(keepConnections);
}

/**
 * On a busy machine a call lasts long enough to be asked about, and the buttons of a
 * video call hide before they are pressed. Neither may be in the way of a press.
 */
export async function keepClear(page: Page): Promise<void> {
  // Neither may hear the first attempt.
  const again = { noWaitAfter: true };
  await page.addLocatorHandler(
    page.getByText(/^How was your/),
    () => page.keyboard.press('Escape'),
    again,
  );
  await page.addLocatorHandler(
    button(page, 'Show call buttons'),
    (show) => show.click(),
    again,
  );
}

/** What rings before the page listens to the account rings for nobody. */
export async function untilItHears<Result>(
  page: Page,
  begin: () => Promise<Result>,
): Promise<Result> {
  const hears = new Promise<void>((resolve) =>
    page.on('websocket', (socket) =>
      socket.on('framereceived', ({ payload }) => {
        if (/"realtime:inbox:.*"system".*"ok"/.test(String(payload))) resolve();
      }),
    ),
  );
  const result = await begin();
  await hears;
  return result;
}

/** Somebody new, who sees their chats. */
export async function openCaller(
  name: string,
  settings?: PhoneSettings,
): Promise<Page> {
  const { page } = await newPhone(settings);
  await untilItHears(page, () => moveIn(page, name, settings?.address));
  await readyToCall(page);
  return page;
}

/** Amal and Omar, each with a phone of their own. Amal has opened their chat. */
export async function twoCallers(settings?: PhoneSettings) {
  const two = await twoInChat(settings);
  await Promise.all([two.amal, two.omar].map(readyToCall));
  return two;
}

/** Makes "Harbour", and opens it on the first phone, which shows the chats. */
export async function openGroup(owner: Page, ...others: Page[]): Promise<void> {
  const members = await Promise.all(others.map(clientOf));
  await newGroup(await clientOf(owner), 'Harbour', members);
  await owner.getByText('Harbour').click();
}

/** From the open chat. */
export async function callByVoice(page: Page): Promise<void> {
  await button(page, 'Start a call').click();
  await button(page, 'Voice call').click();
}

export const callByVideo = (page: Page) =>
  button(page, 'Start a video call').click();

export const answer = (page: Page) => button(page, 'Accept').click();

type Received = {
  /** How much there was, all in all. What a muted microphone sends counts as none. */
  sound: number;
  frames: number;
};

/** On each connection that there was. */
export const received = (page: Page): Promise<Received[]> =>
  page.evaluate(() =>
    Promise.all(
      globalThis.connections.map(async (connection) => {
        const now: Received = { sound: 0, frames: 0 };
        if (connection.connectionState === 'closed') return now;
        (await connection.getStats()).forEach((report) => {
          if (report.type !== 'inbound-rtp') return;
          if (report.kind === 'audio')
            now.sound = Math.floor(1_000 * (report.totalAudioEnergy ?? 0));
          else now.frames = report.framesDecoded ?? 0;
        });
        return now;
      }),
    ),
  );

/** Waits until more of it comes in than there was, from exactly so many people. */
export async function getsMore(
  page: Page,
  what: 'sound' | 'frames',
  people = 1,
): Promise<void> {
  const before = await received(page);
  const isMore = (now: Received, place: number) =>
    now[what] > (before[place]?.[what] ?? 0);
  await expect
    .poll(async () => (await received(page)).filter(isMore).length)
    .toBe(people);
}

type Line = { latency?: number; packetLoss?: number; offline?: boolean };

/**
 * The way from a page to everybody, calls included. These only follow it when it had
 * some latency as they began.
 */
export async function lineOf(page: Page) {
  const browser = await page.context().newCDPSession(page);
  await browser.send('Network.enable');
  const set = ({ latency = 1, packetLoss = 0, offline = false }: Line = {}) =>
    browser.send('Network.emulateNetworkConditions', {
      latency,
      packetLoss,
      offline,
      downloadThroughput: -1,
      uploadThroughput: -1,
    });
  await set();
  return set;
}
