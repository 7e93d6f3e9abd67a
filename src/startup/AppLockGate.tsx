import {
  type ReactNode,
  startTransition,
  useEffect,
  useLayoutEffect,
  useState,
} from 'react';
import { Keyboard } from 'react-native';

import { LockScreen } from '../features/security/LockScreen';
import { returnCover } from '../platform/returnCover';
import { splash } from '../platform/splash';
import { lockWhenAway, useAppLock } from '../services/appLock';
import { APP_LOCK_AFTER_MS } from '../services/appLockService';
import { useAppLockState } from '../store/appLockState';
import { useTheme } from '../theme/ThemeProvider';
import { signedInExtra } from './signedInScreen';

const CallAboveLock = signedInExtra((part) => part.CallAboveLock);

/**
 * The screens, and the lock over them. At a start they are built while the person
 * types the PIN, not before there is something to type it on.
 */
export function AppLockGate({ children }: { children: ReactNode }) {
  const mode = useAppLock((state) => state.mode);
  const isLocked = mode !== 'open';
  const isOn = useAppLockState((state) => state.isOn);
  const callAbove = useAppLockState((state) => state.callAbove);
  const { background } = useTheme();
  const [isBuilding, setBuilding] = useState(!isLocked);
  if (!isLocked && !isBuilding) setBuilding(true);

  // It can be seen going.
  const [shown, setShown] = useState(mode);
  if (isLocked && shown !== mode) setShown(mode);

  // Before anybody sees them.
  useLayoutEffect(lockWhenAway, []);
  useEffect(
    () => returnCover.setUp(isOn ? APP_LOCK_AFTER_MS : null, background),
    [isOn, background],
  );
  useEffect(() => {
    if (!isLocked) return;
    Keyboard.dismiss();
    // The frame after the one that shows the keys.
    let frame = requestAnimationFrame(() => {
      splash.hide();
      frame = requestAnimationFrame(() =>
        startTransition(() => setBuilding(true)),
      );
    });
    return () => cancelAnimationFrame(frame);
  }, [isLocked]);

  return (
    <>
      {isBuilding && children}
      {shown !== 'open' && (
        <LockScreen
          mode={shown}
          isLeaving={!isLocked}
          onGone={() => setShown('open')}
        />
      )}
      {callAbove && <CallAboveLock />}
    </>
  );
}
