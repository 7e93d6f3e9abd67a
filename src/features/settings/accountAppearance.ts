import {
  readSyncState,
  removeSyncState,
  writeSyncState,
} from '../../database/dao/syncStateDao';
import {
  getUserSettings,
  updateAppearance,
} from '../../sync/userSettingsService';
import {
  type Appearance,
  isAppearance,
  useAppearanceStore,
} from '../../theme/appearanceStore';

/** There while the account doesn't know yet what was chosen on this phone. */
const UNSENT = 'appearance_unsent';

let choices = 0;

/** Light or dark holds here at once and follows the account to other phones. */
export async function chooseAppearance(choice: Appearance): Promise<void> {
  choices += 1;
  useAppearanceStore.getState().setAppearance(choice);
  await writeSyncState(UNSENT, choice);
  await syncAppearance();
}

/** Takes the account's choice, or tells it the one that was made offline. */
export async function syncAppearance(): Promise<void> {
  const before = choices;
  const isNewest = () => choices === before;
  const unsent = await readSyncState(UNSENT);
  const appearance = isAppearance(unsent)
    ? unsent
    : (await getUserSettings()).appearance;
  // Another account of this phone may have changed it since.
  if (isNewest()) useAppearanceStore.getState().setAppearance(appearance);
  if (unsent === null) return;
  await updateAppearance(appearance);
  if (isNewest()) await removeSyncState(UNSENT);
}
