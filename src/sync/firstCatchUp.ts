import { create } from 'zustand';

import {
  FIRST_CATCH_UP_KEY,
  isFirstCatchUpDue,
  removeSyncState,
  writeSyncState,
} from '../database/dao/syncStateDao';
import { onSignOut } from '../services/signOutHooks';

/** `failed`: what is missing isn't on its way, but may well be on the server. */
export type FirstCatchUp = 'running' | 'failed' | 'done';

/** Until it is done, a chat or list without anything in it is hardly empty. */
export const useFirstCatchUp = create<{ state: FirstCatchUp }>()(() => ({
  state: 'done',
}));
onSignOut(() => useFirstCatchUp.setState({ state: 'done' }));

const isDone = () => useFirstCatchUp.getState().state === 'done';

/** Before the first screen. One that was broken off runs again. */
export async function openFirstCatchUp(): Promise<void> {
  if (!(await isFirstCatchUpDue())) return;
  useFirstCatchUp.setState({ state: 'running' });
  await writeSyncState(FIRST_CATCH_UP_KEY, '');
}

export async function finishFirstCatchUp(): Promise<void> {
  if (isDone()) return;
  await removeSyncState(FIRST_CATCH_UP_KEY);
  useFirstCatchUp.setState({ state: 'done' });
}

export function noteFirstCatchUp(state: 'running' | 'failed'): void {
  if (!isDone()) useFirstCatchUp.setState({ state });
}
