import { beforeEach, expect, test, vi } from 'vitest';

import { setAppVisibility } from '../platform/appState.node';
import { callDevice } from '../platform/callDevice';
import { permissions } from '../platform/permissions';
import { allowBackgroundForCalls } from '../services/callBackground';
import {
  usePermissionPrimerStore,
  type PrimerChoice,
} from '../store/permissionPrimers';
import {
  askForFullScreenCallsIfNeeded,
  fixCallReadiness,
} from './callReadiness';

/** What the phone allows, and what the person saw of it, in order. */
let allowed: { notifications: boolean; fullScreen: boolean; battery: boolean };
let seen: string[];
let answer: PrimerChoice;

usePermissionPrimerStore.subscribe(({ queue: [card] }) => {
  if (!card) return;
  seen.push(`card with ${card.icons.join(' and ')}`);
  card.answer(answer);
});

/** The person looks at the system's screen for a minute. */
function openSystemScreen(name: string): boolean {
  seen.push(name);
  setTimeout(() => setAppVisibility('background'), 500);
  setTimeout(() => {
    seen.push('back');
    setAppVisibility('active');
  }, 60_000);
  return true;
}

beforeEach(() => {
  vi.useFakeTimers();
  allowed = { notifications: true, fullScreen: true, battery: true };
  seen = [];
  answer = 'continue';
  vi.spyOn(permissions, 'readAsync').mockImplementation(async () => ({
    granted: allowed.notifications,
    canAskAgain: true,
  }));
  vi.spyOn(permissions, 'requestAsync').mockImplementation(async () => {
    seen.push('system asks');
    return { granted: true, canAskAgain: true };
  });
  vi.spyOn(callDevice, 'canUseFullScreenIntent').mockImplementation(
    () => allowed.fullScreen,
  );
  vi.spyOn(callDevice, 'isIgnoringBatteryOptimizations').mockImplementation(
    () => allowed.battery,
  );
  vi.spyOn(callDevice, 'openFullScreenIntentSettings').mockImplementation(() =>
    openSystemScreen('settings'),
  );
  vi.spyOn(callDevice, 'requestIgnoreBatteryOptimizations').mockImplementation(
    () => openSystemScreen('battery dialog'),
  );
  return () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
});

async function during(job: Promise<void>): Promise<string[]> {
  await vi.advanceTimersByTimeAsync(200_000);
  await job;
  return seen;
}

test('each missing step is explained, the next once the person is back', async () => {
  allowed = { notifications: false, fullScreen: false, battery: false };
  expect(await during(fixCallReadiness())).toEqual([
    'card with chatbubble and notifications',
    'system asks',
    'card with call and phone-portrait',
    'settings',
    'back',
    'card with call and battery-charging',
    'battery dialog',
    'back',
  ]);
});

test('whoever says no is left alone for three days', async () => {
  await during(askForFullScreenCallsIfNeeded());
  expect(seen).toEqual([]);

  allowed = { notifications: true, fullScreen: false, battery: false };
  answer = 'notnow';
  const asked = ['card with call and phone-portrait'];
  expect(await during(askForFullScreenCallsIfNeeded())).toEqual(asked);
  expect(await during(askForFullScreenCallsIfNeeded())).toEqual(asked);

  vi.setSystemTime(Date.now() + 3 * 86_400_000);
  await during(allowBackgroundForCalls());
  seen = [];
  expect(await during(askForFullScreenCallsIfNeeded())).toEqual([]);
  vi.setSystemTime(Date.now() + 3 * 86_400_000);
  expect(await during(askForFullScreenCallsIfNeeded())).toEqual(asked);
});
