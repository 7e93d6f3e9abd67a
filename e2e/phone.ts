import { mkdirSync } from 'node:fs';

import {
  type Browser,
  type BrowserContext,
  chromium,
  type Locator,
  type Page,
} from 'playwright-core';
import { afterAll, afterEach, beforeEach, inject, vi } from 'vitest';

import { patience } from '../test/patience.mts';

export const SMALL_PHONE = { width: 360, height: 640 };

/**
 * Two windows of the browser's own address bar, which nobody sees, would otherwise
 * take a quarter of each phone's time. Only the last such list counts, so what
 * playwright switches off stands here too.
 */
const SWITCHED_OFF = [
  ...['WebUIOmniboxPopup', 'WebUIOmniboxAimPopup'],
  ...['AvoidUnnecessaryBeforeUnloadCheckSync', 'DestroyProfileOnBrowserClose'],
  ...['HttpsUpgrades', 'HttpsFirstBalancedModeAutoEnable', 'PaintHolding'],
  ...['SuppressFullscreenFromUnfocusedView', 'ThirdPartyStoragePartitioning'],
  ...['AvoidCorsURLLoaderRestartOnRedirect', 'OptimizationHints'],
  ...['NetworkTimeServiceQuerying', 'PreconnectToSearch', 'MediaRouter'],
];

/** By what tells them apart. */
const browsers = new Map<string, Promise<Browser>>();

type BrowserSettings = {
  /** What its camera sees: a file of `filmOf`. */
  camera?: string;
  /** Its screen can be shared: nobody is asked which, nor about any device. */
  sharesScreen?: boolean;
};

function browserFor({
  camera,
  sharesScreen = false,
}: BrowserSettings): Promise<Browser> {
  const key = `${camera} ${sharesScreen}`;
  const browser =
    browsers.get(key) ??
    chromium.launch({
      executablePath: process.env.BROWSER_PATH,
      args: [
        '--disable-background-networking',
        `--disable-features=${SWITCHED_OFF.join()}`,
        ...(process.env.BROWSER_FLAGS?.split(' ') ?? []),
        '--use-fake-device-for-media-stream',
        '--allow-loopback-in-peer-connection',
        ...(camera ? [`--use-file-for-fake-video-capture=${camera}`] : []),
        ...(sharesScreen ? ['--use-fake-ui-for-media-stream'] : []),
      ],
    });
  browsers.set(key, browser);
  return browser;
}

/** Of the running test. What is opened before it belongs to its whole file. */
const phones = new Set<BrowserContext>();
beforeEach(() => phones.clear());

/** What the phones showed tells more than what was waited for. */
async function tellWhatTheyShowed(): Promise<void> {
  for (const browser of browsers.values())
    for (const context of (await browser).contexts())
      for (const page of context.pages()) {
        const text = await page.evaluate(() => document.body.innerText);
        console.info(`${page.url()}\n${text.slice(0, 1_000)}\n`);
      }
}

afterEach(async ({ task }) => {
  if (task.result?.state === 'fail') await tellWhatTheyShowed();
  // They would go on working beside the next test.
  await Promise.all([...phones].map((phone) => phone.close()));
});

afterAll(async () => {
  for (const browser of browsers.values()) await (await browser).close();
  browsers.clear();
});

export type PhoneSettings = BrowserSettings & {
  language?: 'en' | 'ar';
  dark?: boolean;
  size?: { width: number; height: number };
  /** Where the application is served. */
  address?: string;
};

type Phone = { page: Page; context: BrowserContext };

/** On a wide screen a list lies hidden beneath the one beside the open chat. */
export const seen = (locator: Locator) => locator.filter({ visible: true });

/**
 * Nobody finds what lies hidden, such as a chat that is drawn before it is opened.
 * `locator` still does.
 */
function findOnlyWhatIsSeen(page: Page): Page {
  const { getByText, getByTestId, getByLabel } = page;
  return Object.assign(page, {
    getByText: (...what: Parameters<typeof getByText>) =>
      seen(getByText.apply(page, what)),
    getByTestId: (...what: Parameters<typeof getByTestId>) =>
      seen(getByTestId.apply(page, what)),
    getByLabel: (...what: Parameters<typeof getByLabel>) =>
      seen(getByLabel.apply(page, what)),
  });
}

/**
 * A phone of its own: nothing is shared with the others but the server. The
 * application has not been opened there yet.
 */
export async function newPhone({
  language = 'en',
  dark = false,
  size = SMALL_PHONE,
  camera,
  sharesScreen,
}: PhoneSettings = {}): Promise<Phone> {
  const browser = await browserFor({ camera, sharesScreen });
  const context = await browser.newContext({
    viewport: size,
    locale: language === 'ar' ? 'ar-EG' : 'en-GB',
    colorScheme: dark ? 'dark' : 'light',
    hasTouch: true,
    permissions: [
      'clipboard-read',
      'clipboard-write',
      'microphone',
      ...(camera ? ['camera'] : []),
    ],
  });
  phones.add(context);
  context.setDefaultTimeout(patience.expect.poll.timeout);
  return { page: findOnlyWhatIsSeen(await context.newPage()), context };
}

/** Nobody has an account there. */
export async function openPhone(settings: PhoneSettings = {}): Promise<Phone> {
  const phone = await newPhone(settings);
  await phone.page.goto(settings.address ?? inject('appUrl'));
  return phone;
}

/** The newest code texted to this number, once there is one. */
export async function codeFor(number: string): Promise<string> {
  const address = `${inject('backendUrl')}/local/codes/${number.replace(/\D/g, '')}`;
  return vi.waitUntil(
    async () => {
      const answer = await fetch(address);
      return answer.ok && (await answer.text()).trim();
    },
    { ...patience.expect.poll, interval: 100 },
  );
}

export type Finger = {
  /** From where it touched first, in points. */
  slide: (by: { x?: number; y?: number }) => Promise<void>;
  lift: () => Promise<void>;
};

/** Puts a finger in the middle of something, and leaves it there. */
export async function touch(target: Locator): Promise<Finger> {
  const browser = await target.page().context().newCDPSession(target.page());
  let box = null;
  // Something may be drawn anew just then.
  while (!box) {
    await target.hover();
    box = await target.boundingBox();
  }
  const start = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  const send = (
    type: 'touchStart' | 'touchMove' | 'touchEnd',
    ...touchPoints: { x: number; y: number }[]
  ) => browser.send('Input.dispatchTouchEvent', { type, touchPoints });
  await send('touchStart', start);
  return {
    async slide({ x = 0, y = 0 }) {
      for (const part of [0.3, 0.6, 1])
        await send('touchMove', {
          x: start.x + part * x,
          y: start.y + part * y,
        });
    },
    async lift() {
      await send('touchEnd');
      await browser.detach();
    },
  };
}

/**
 * Presses long. Lets go only when what it opens is there, since a busy page may
 * notice both ends of a press at once, and tries again where something moved
 * under the finger.
 */
export async function hold(target: Locator, opened: Locator): Promise<void> {
  const isInReach = () =>
    target.hover({ timeout: 30_000 }).then(
      () => true,
      () => false,
    );
  let tries = 0;
  let isOpen = false;
  do {
    const finger = await touch(target);
    await opened.waitFor({ timeout: 10_000 }).catch(() => undefined);
    await finger.lift();
    isOpen = await opened.isVisible();
    tries += 1;
    // What it opens may come only now, and lies over it then.
  } while (!isOpen && tries < 4 && (await isInReach()));
}

/** From now on the page runs like on a phone of some years ago. */
export async function slowDown(page: Page, times = 4): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  await browser.send('Emulation.setCPUThrottlingRate', { rate: times });
}

/** Presses the browser's own button, which needn't lead to another page. */
export async function pressBack(page: Page): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  const { currentIndex, entries } = await browser.send(
    'Page.getNavigationHistory',
  );
  const entryId = entries[currentIndex - 1]?.id;
  if (entryId === undefined) throw new Error('Nothing to go back to');
  await browser.send('Page.navigateToHistoryEntry', { entryId });
  await browser.detach();
}

/** Keeps a picture to look at when SCREENSHOTS names a folder. */
export async function picture(page: Page, name: string): Promise<void> {
  const folder = process.env.SCREENSHOTS;
  if (!folder) return;
  mkdirSync(folder, { recursive: true });
  await page.screenshot({ path: `${folder}/${name}.png` });
}
