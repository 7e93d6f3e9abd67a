import type { PendingAccountAction } from '../services/accountSlots';
import { onSignOut } from '../services/signOutHooks';

type Open = (asked: PendingAccountAction) => void;

let open: Open | null = null;
let awaited: PendingAccountAction | null = null;
onSignOut(() => {
  awaited = null;
});

/** For a tap outside of the application, which may still be starting. */
export function openWhenInside(asked: PendingAccountAction): void {
  if (open) open(asked);
  else awaited = asked;
}

/** While somebody is there to see screens open; null while nobody is. */
export function setOpener(opener: Open | null): void {
  open = opener;
}

/** What waits for them, once. */
export function takeAwaited(): PendingAccountAction | null {
  const asked = awaited;
  awaited = null;
  return asked;
}
