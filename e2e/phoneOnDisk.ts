import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { afterAll } from 'vitest';

import { SMALL_PHONE } from './phone';

const opened: { folder: string; phone: BrowserContext }[] = [];

afterAll(async () => {
  for (const { folder, phone } of opened.splice(0)) {
    await phone.close();
    rmSync(folder, { recursive: true, force: true });
  }
});

/**
 * A phone to measure: its profile lies on the disk, because a private one reads
 * its files many times slower.
 */
export async function openPhoneOnDisk(address: string): Promise<Page> {
  const folder = mkdtempSync(join(tmpdir(), 'wendral-'));
  const phone = await chromium.launchPersistentContext(folder, {
    executablePath: process.env.BROWSER_PATH,
    viewport: SMALL_PHONE,
    locale: 'en-GB',
    hasTouch: true,
    // Nothing else is asked for then, either.
    permissions: ['notifications'],
  });
  opened.push({ folder, phone });
  const page = await phone.newPage();
  await page.goto(address);
  return page;
}
