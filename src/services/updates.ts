import { appState } from '../platform/appState';
import { digest } from '../platform/digest';
import { updateService } from '../platform/updateService';
import { shared } from '../utils/shared';
import { inACall } from './callActivity';
import { isAfterError, restartApp } from './restartApp';

const CHECK_EVERY_MS = 600_000;
const APPLY_AFTER_AWAY_MS = 30_000;
const FIRST_CHECK_MS = 60_000;
/** A quick look at the application neither checks nor restarts. */
const RETURN_WAIT_MS = 1_500;
const TEST_CHANNEL = 'e2e';
const SHORTEST_TEST_CODE = 16;
/** Of the code that lets a phone follow the test channel. */
const TEST_CODE_DIGEST = process.env.EXPO_PUBLIC_TEST_CODE_SHA256;

/** Either way: the phone's clock may have been set meanwhile. */
export const shouldCheck = (now: number, lastCheckAt: number) =>
  Math.abs(now - lastCheckAt) >= CHECK_EVERY_MS;

export const shouldApply = (state: {
  ready: boolean;
  busy: boolean;
  awayMs: number;
}) => state.ready && !state.busy && state.awayMs >= APPLY_AFTER_AWAY_MS;

let lastCheckAt = 0;
let isReady = false;
let isWatching = false;

/** Brings a newer bundle onto the phone. True when there was one. */
async function fetchNewer(): Promise<boolean> {
  const isNewer = await updateService.fetchNewerAsync();
  isReady ||= isNewer;
  return isNewer;
}

/** A download may last longer than the time between two checks. */
const once = shared<boolean>();

async function checkForUpdate(): Promise<void> {
  if (!shouldCheck(Date.now(), lastCheckAt)) return;
  lastCheckAt = Date.now();
  // After a failure the next return to the application tries again.
  await once('check', fetchNewer).catch(() => undefined);
}

/**
 * Looks for newer bundles and starts them when somebody comes back after a
 * while. Where that would disturb them, the next start does.
 */
export function startUpdateWatcher(isBusy: () => boolean): () => void {
  if (!updateService.isAvailable || isWatching) return () => undefined;
  isWatching = true;
  const running = updateService.runningUpdateId ?? 'built-in';
  console.info(`[OVU] running update ${running}`);
  isReady ||= updateService.isUpdatePending();

  async function comeBack(awayMs: number): Promise<void> {
    if (appState.current() !== 'active') return;
    if (shouldApply({ ready: isReady, busy: isBusy(), awayMs }))
      await restartApp().catch(() => undefined);
    else await checkForUpdate();
  }

  let leftAt: number | null = null;
  const stopPending = updateService.onUpdatePending(() => {
    isReady = true;
  });
  const stopAppState = appState.onChange((visibility) => {
    if (visibility === 'background') leftAt = Date.now();
    if (visibility !== 'active') return;
    const awayMs = leftAt === null ? 0 : Date.now() - leftAt;
    leftAt = null;
    setTimeout(() => void comeBack(awayMs), RETURN_WAIT_MS);
  });
  const firstCheck = setTimeout(
    () => void checkForUpdate(),
    // The same error may end each start before that.
    isAfterError ? 0 : FIRST_CHECK_MS,
  );

  return () => {
    isWatching = false;
    clearTimeout(firstCheck);
    stopPending();
    stopAppState();
  };
}

const SCHEME = /^ovuwendral:\/\//;

export const isTestUpdatesPath = (path: string) =>
  /(^|\/)test-updates([?/]|$)/.test(path.replace(SCHEME, '/'));

export async function isTestCode(code: string | null): Promise<boolean> {
  if (code === null || code.length < SHORTEST_TEST_CODE) return false;
  return (await digest.sha256Async(code)) === TEST_CODE_DIGEST;
}

function parse(link: string): URL | null {
  try {
    return new URL(link.replace(SCHEME, '/'), 'https://app.invalid');
  } catch {
    return null;
  }
}

/**
 * Puts the phone on the test channel, or back on its own. False for a link that
 * doesn't know the code.
 */
export async function handleTestUpdatesLink(link: string): Promise<boolean> {
  const url = parse(link);
  if (!url) return false;
  const { pathname, searchParams } = url;
  if (!/test-updates\/?$/.test(pathname)) return false;
  if (!(await isTestCode(searchParams.get('code')))) return false;
  if (!updateService.isAvailable) return false;
  try {
    const leaves = searchParams.get('on') === '0';
    updateService.setChannel(leaves ? null : TEST_CHANNEL);
    // Whoever has the code expects a restart, but not the person they talk to.
    if ((await fetchNewer()) && !inACall()) await restartApp();
  } catch {
    // The channel is set; the next start finds what is there.
  }
  return true;
}
