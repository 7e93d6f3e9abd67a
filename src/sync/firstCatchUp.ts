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
export const useFirstCatchUp = create(() => ({
  state: 'done' as FirstCatchUp,
  /** The phones that have them are handing over the keys of what came. */
  areKeysComing: false,
}));

/** Afterwards whoever has a key is hardly online. */
const KEYS_MS = 10_000;
let keysTimer: ReturnType<typeof setTimeout> | undefined;

onSignOut(() => {
  clearTimeout(keysTimer);
  useFirstCatchUp.setState({ state: 'done', areKeysComing: false });
});

const isDone = () => useFirstCatchUp.getState().state === 'done';

/** Before the first screen. One that was broken off runs again. */
export async function openFirstCatchUp(): Promise<void> {
  if (!(await isFirstCatchUpDue())) return;
  useFirstCatchUp.setState({ areKeysComing: true });
  await beginFirstCatchUp();
}

/** Also for a phone that has just given up its chats: they come anew. */
export async function beginFirstCatchUp(): Promise<void> {
  useFirstCatchUp.setState({ state: 'running' });
  await writeSyncState(FIRST_CATCH_UP_KEY, '');
}

export async function finishFirstCatchUp(): Promise<void> {
  if (isDone()) return;
  await removeSyncState(FIRST_CATCH_UP_KEY);
  useFirstCatchUp.setState({ state: 'done' });
  keysTimer = setTimeout(
    () => useFirstCatchUp.setState({ areKeysComing: false }),
    KEYS_MS,
  );
}

export function noteFirstCatchUp(state: 'running' | 'failed'): void {
  if (!isDone()) useFirstCatchUp.setState({ state });
}
