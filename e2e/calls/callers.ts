import type { Page } from 'playwright-core';
import { expect } from 'vitest';

import { openPhone } from '../phone';
import { signUp } from '../signUp';
import { button } from '../talk';
import { twoInChat } from '../twoInChat';

declare global {
  /** Those of the page, the newest last. */
  var connections: RTCPeerConnection[];
}

/** Lets the page call, and tests look at what comes in. */
export async function readyToCall(page: Page): Promise<void> {
  await page.context().grantPermissions(['microphone', 'camera']);
  await page.evaluate(() => {
    globalThis.connections = [];
    globalThis.RTCPeerConnection = class extends RTCPeerConnection {
      constructor(settings?: RTCConfiguration) {
        super(settings);
        globalThis.connections.push(this);
      }
    };
  });
}

/** Somebody new, who sees their chats. */
export async function openCaller(name: string): Promise<Page> {
  const { page } = await openPhone();
  await signUp(page, name);
  await readyToCall(page);
  return page;
}

/** Amal and Omar, each with a phone of their own. Amal has opened their chat. */
export async function twoCallers(settings?: Parameters<typeof openPhone>[0]) {
  const two = await twoInChat(settings);
  await Promise.all([two.amal, two.omar].map(readyToCall));
  return two;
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
  /** How much sound there was, all in all. */
  sound: number;
  frames: number;
  /** Of the picture. */
  width: number;
};

const received = (page: Page) =>
  page.evaluate(async () => {
    const now: Received = { sound: 0, frames: 0, width: 0 };
    const reports = await globalThis.connections.at(-1)?.getStats();
    reports?.forEach((report) => {
      if (report.type !== 'inbound-rtp') return;
      if (report.kind === 'audio') now.sound = report.totalAudioEnergy ?? 0;
      else {
        now.frames = report.framesDecoded ?? 0;
        now.width = report.frameWidth ?? 0;
      }
    });
    return now;
  });

/** Waits until more of it comes in than there was. */
export async function getsMore(
  page: Page,
  what: 'sound' | 'frames',
): Promise<void> {
  const before = await received(page);
  await expect
    .poll(async () => (await received(page))[what])
    .toBeGreaterThan(before[what]);
}
