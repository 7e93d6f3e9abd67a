import { returnCover } from '../platform/returnCover';
import { isAppLocked, useAppLockState } from '../store/appLockState';
import { isAnyCallOn } from './anyCall';
import { useCallStore } from './callStore';
import { useRoomStore } from './rooms/roomStore';

/**
 * Whoever comes back to a call finds it at once, until the returned function is called.
 * Not while the lock lies below it: that may not be drawn yet.
 */
export function followReturnsToCalls(): () => void {
  let endHold: (() => void) | undefined;
  function follow(): void {
    if (isAnyCallOn() && !isAppLocked()) endHold ??= returnCover.holdOff();
    else stop();
  }
  function stop(): void {
    endHold?.();
    endHold = undefined;
  }
  const unsubscribe = [useCallStore, useRoomStore, useAppLockState].map(
    (store) => store.subscribe(follow),
  );
  follow();
  return () => {
    unsubscribe.forEach((end) => end());
    stop();
  };
}
