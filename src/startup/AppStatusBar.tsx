import { StatusBar } from 'expo-status-bar';

import { useCanopyFocusStore } from '../store/canopyFocusStore';

/** The system's signs at the top must stand out from what is under them. */
export function AppStatusBar({ scheme }: { scheme: 'dark' | 'light' }) {
  const overCanopy = useCanopyFocusStore(({ inFront }) => inFront);
  return (
    <StatusBar style={scheme === 'dark' || overCanopy ? 'light' : 'dark'} />
  );
}
