import { getUserSettings } from '../features/settings/userSettingsService';
import { useAppearanceStore } from '../theme/appearanceStore';

/** Returns what stops it, if it goes on. */
type AccountService = (userId: string) => (() => void) | void;

const SETTLING_MS = 1_500;

/** Leaves the first screen its time. */
const later =
  (start: AccountService): AccountService =>
  (userId) => {
    let stop: ReturnType<AccountService>;
    const timer = setTimeout(() => {
      stop = start(userId);
    }, SETTLING_MS);
    return () => {
      clearTimeout(timer);
      stop?.();
    };
  };

function followOwnSettings(): void {
  getUserSettings()
    .then(({ appearance }) =>
      useAppearanceStore.getState().setAppearance(appearance),
    )
    .catch(() => undefined); // What this phone remembers holds.
}

/**
 * Everything that runs while somebody is signed in and their data is ready, in
 * the order in which it starts.
 */
const services: AccountService[] = [later(followOwnSettings)];

export function startAccountServices(userId: string): () => void {
  const stops = services.map((start) => start(userId));
  return () => stops.forEach((stop) => stop?.());
}
