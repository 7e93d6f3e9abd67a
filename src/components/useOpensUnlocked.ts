import { createContext, use, useState } from 'react';

import { useAppLockState } from '../store/appLockState';

/** What is drawn in here belongs to a call that stands above all else. */
export const AboveLockContext = createContext(false);

/**
 * For windows, which would lie over the lock or a call: one that wants to open
 * waits until it is gone. One that was open stays below it, as it was.
 */
export function useOpensUnlocked(isWanted: boolean): boolean {
  const isAbove = use(AboveLockContext);
  const isCovered = useAppLockState((state) => state.locked || state.callAbove);
  const [isOpen, setOpen] = useState(false);
  const opens = isWanted && (isOpen || isAbove || !isCovered);
  if (opens !== isOpen) setOpen(opens);
  return opens;
}
