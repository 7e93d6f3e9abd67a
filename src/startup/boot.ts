import { getDatabase } from '../database/client';
import { initI18n } from '../i18n';
import { becomeOnlyWindow } from '../platform/onlyWindow';
import { sodium } from '../platform/sodium';
import {
  ACTIVE_SLOT,
  clearAccountAlerts,
  clearAddingAccountFrom,
} from '../services/accountSlots';
import { useAuthStore } from '../services/authStore';
import { perfMark } from '../services/perfLog';
import {
  loadStoredAccent,
  loadStoredAppearance,
  loadStoredChatTextSize,
} from '../theme/appearanceStore';
import { loadFonts } from '../theme/fonts';
import { prepareLocalAccount } from './localAccount';
import { useStartupStore } from './startupStore';

/** What every first screen needs, whoever is signed in. */
async function startSharedBoot(): Promise<void> {
  await Promise.all([
    sodium.ready,
    loadStoredAccent(),
    loadStoredAppearance(),
    loadStoredChatTextSize(),
    initI18n().then(loadFonts),
  ]);
}

async function restoreAccount(): Promise<void> {
  // Opening takes the longest, so it begins before anybody asks for it.
  const database = getDatabase();
  database.catch(() => undefined);
  await useAuthStore.getState().initialize();
  perfMark('boot', 'sign-in-ready');

  const userId = useAuthStore.getState().session?.user.id;
  clearAccountAlerts(ACTIVE_SLOT);
  if (!userId) return;
  clearAddingAccountFrom();
  await database;
  await prepareLocalAccount(userId);
  useStartupStore.setState({ preparedFor: userId });
}

async function runBoot(): Promise<void> {
  const shared = startSharedBoot();
  const account = becomeOnlyWindow(() =>
    useStartupStore.setState({ openElsewhere: true }),
  ).then(restoreAccount);
  const steps = await Promise.allSettled([account, shared]);
  for (const step of steps)
    if (step.status === 'rejected')
      console.error('[Root] Boot failed:', step.reason);
  perfMark('boot', 'ready');
  useStartupStore.setState({ openElsewhere: false, booted: true });
}

let booting: Promise<void> | null = null;

/** Once in the life of the process. What failed is tried again afterwards. */
export function boot(): Promise<void> {
  booting ??= runBoot();
  return booting;
}
