import { StatusBar } from 'expo-status-bar';

import { useAppLockState } from '../store/appLockState';
import { useCanopyFocusStore } from '../store/canopyFocusStore';

/** The system's signs at the top must stand out from what is under them. */
export function AppStatusBar({ scheme }: { scheme: 'dark' | 'light' }) {
  const isLocked = useAppLockState(({ locked }) => locked);
  const overCanopy = useCanopyFocusStore(({ inFront }) => inFront) && !isLocked;
  return (
    <StatusBar style={scheme === 'dark' || overCanopy ? 'light' : 'dark'} />
  );
}
