import {
  type PendingAccountAction,
  takePendingAccountAction,
} from '../services/accountSlots';
import { signedInUserId } from '../services/signedInUser';

type Open = (asked: PendingAccountAction) => void;

let open: Open | null = null;
let awaited: PendingAccountAction | null = null;

/** Somebody else may have signed in since. */
const isForWhoeverIsHere = ({ userId }: PendingAccountAction): boolean =>
  userId === null || userId === signedInUserId();

/** For a tap outside of the application, which may still be starting. */
export function openWhenInside(asked: PendingAccountAction): void {
  if (!open) awaited = asked;
  else if (isForWhoeverIsHere(asked)) open(asked);
}

/** While somebody is there to see screens open; null while nobody is. */
export function setOpener(opener: Open | null): void {
  open = opener;
}

/** What waits for them, once, also since before a restart. */
export function takeAwaited(): PendingAccountAction | null {
  const waiting = [awaited, takePendingAccountAction()];
  awaited = null;
  return waiting.find((asked) => asked && isForWhoeverIsHere(asked)) ?? null;
}
