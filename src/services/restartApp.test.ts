/*
 * Checks that a restart goes through although settings can't be written, and that it ends a call
 * first. The simulated phone counts restarts instead of going away.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { newPhone } from '../../test/phone';

test('the application starts after an error, and anew, while the disk is full', async () => {
  const phone = newPhone('full', { backendUrl: '' });
  const start = () =>
    phone.start(async () => ({
      ...(await import('./restartApp')),
      ...(await import('../platform/restart.node')),
    }));
  (await start()).noteErrorEnd();
  phone.end();

  // No setting can be written where a folder stands.
  mkdirSync(join(phone.folder, 'settings.json.new'));
  // Loading the module already tries to remove the mark and fails; the error is caught, and
  // isAfterError was read before that.
  const app = await start();
  expect(app.isAfterError).toBe(true);
  await app.restartApp();
  expect(app.restartCount()).toBe(1);
});

test('a call ends before the application starts anew', async () => {
  const app = await newPhone('caller', { backendUrl: '' }).start(async () => ({
    ...(await import('./restartApp')),
    ...(await import('./callActivity')),
    ...(await import('../platform/restart.node')),
  }));
  const restartsBefore: number[] = [];
  // Notes the count at the moment of hanging up: a single 0 means once, and before the restart.
  const hangUp = () => restartsBefore.push(app.restartCount());
  app.watchCallActivity({ isBusy: () => true, hangUp });
  await app.restartApp();
  expect(restartsBefore).toEqual([0]);
});
