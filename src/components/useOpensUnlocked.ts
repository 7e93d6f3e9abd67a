import { createContext, use, useState } from 'react';

import { useAppLockState } from '../store/appLockState';

/** What is drawn in here stands above the lock. */
export const AboveLockContext = createContext(false);

/**
 * For windows, which would lie over the lock: one that wants to open waits until
 * it is gone. One that was open stays below it, as it was.
 */
export function useOpensUnlocked(isWanted: boolean): boolean {
  const isAbove = use(AboveLockContext);
  const isLocked = useAppLockState(({ locked }) => locked) && !isAbove;
  const [isOpen, setOpen] = useState(false);
  const opens = isWanted && (isOpen || !isLocked);
  if (opens !== isOpen) setOpen(opens);
  return opens;
}
