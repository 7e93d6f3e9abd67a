import { digest } from '../platform/digest';
import { secureStore } from '../platform/secureStore';
import { steadyClock } from '../platform/steadyClock';

const KEYS = {
  salt: 'wendral_app_lock_pin_salt',
  hash: 'wendral_app_lock_pin_hash',
  fails: 'wendral_app_lock_pin_fails',
};

/** Part of every stored digest: with another label no PIN would be right. */
const LABEL = 'wendral-app-lock';

export const PIN_LENGTH = 4;

const FAILS_PER_PAUSE = 5;
const FIRST_PAUSE_MS = 30_000;
const LONGEST_PAUSE_MS = 900_000;

const PIN = new RegExp(`^[0-9]{${PIN_LENGTH}}$`);

const isValidPin = (pin: string): boolean => PIN.test(pin);

const hashOf = (salt: string, pin: string): Promise<string> =>
  digest.sha256Async(`${LABEL}:${salt}:${pin}`);

export const hasAppLockPin = async (): Promise<boolean> =>
  Boolean(await secureStore.getItemAsync(KEYS.hash));

export async function setAppLockPin(pin: string): Promise<void> {
  if (!isValidPin(pin))
    throw new Error(`The PIN must be ${PIN_LENGTH} digits.`);
  const salt = digest.randomUUID();
  const hash = await hashOf(salt, pin);
  // Right after one another: with only one of them no PIN would be right.
  await secureStore.setItemAsync(KEYS.salt, salt);
  await secureStore.setItemAsync(KEYS.hash, hash);
  await secureStore.deleteItemAsync(KEYS.fails);
}

export async function clearAppLockPin(): Promise<void> {
  await Promise.all(
    Object.values(KEYS).map((key) => secureStore.deleteItemAsync(key)),
  );
}

/** Wrong PINs since the last right one, and until when no other is checked. */
type Fails = { count: number; until: number };

const numberIn = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : 0;

async function readFails(): Promise<Fails> {
  try {
    const text = await secureStore.getItemAsync(KEYS.fails);
    const { count, until } = JSON.parse(text ?? '{}') as Record<
      keyof Fails,
      unknown
    >;
    return { count: numberIn(count), until: numberIn(until) };
  } catch {
    return { count: 0, until: 0 };
  }
}

function pauseAfter(count: number): number {
  if (count % FAILS_PER_PAUSE !== 0) return 0;
  const step = count / FAILS_PER_PAUSE;
  return Math.min(FIRST_PAUSE_MS * 2 ** (step - 1), LONGEST_PAUSE_MS);
}

/** Notes one more wrong PIN, or the same ones anew. Returns the pause that begins. */
async function beginPause(count: number): Promise<number> {
  const pause = pauseAfter(count);
  const until = pause === 0 ? 0 : steadyClock.now() + pause;
  await secureStore.setItemAsync(KEYS.fails, JSON.stringify({ count, until }));
  return pause;
}

async function pauseLeft({ count, until }: Fails): Promise<number> {
  const left = until - steadyClock.now();
  // The clock has begun anew since then, and so does the pause.
  if (left > pauseAfter(count)) return beginPause(count);
  return Math.max(0, left);
}

/** For how many milliseconds no PIN is checked. */
export const pinPauseLeft = async (): Promise<number> =>
  pauseLeft(await readFails());

type PinCheck = {
  ok: boolean;
  /** In milliseconds; 0 for none. */
  pause: number;
};

/** Every fifth wrong PIN brings a pause, each twice as long as the last. */
export async function checkAppLockPin(pin: string): Promise<PinCheck> {
  const fails = await readFails();
  const left = await pauseLeft(fails);
  if (left > 0) return { ok: false, pause: left };

  const [hash, salt] = await Promise.all([
    secureStore.getItemAsync(KEYS.hash),
    secureStore.getItemAsync(KEYS.salt),
  ]);
  if (!hash || !salt || !isValidPin(pin)) return { ok: false, pause: 0 };
  if ((await hashOf(salt, pin)) === hash) {
    await secureStore.deleteItemAsync(KEYS.fails);
    return { ok: true, pause: 0 };
  }
  return { ok: false, pause: await beginPause(fails.count + 1) };
}
