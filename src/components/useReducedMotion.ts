import { useSyncExternalStore } from 'react';
import { AccessibilityInfo } from 'react-native';

// One answer for all who ask: every button does, and lists hold many.
let reduced = false;
let watching = false;
const listeners = new Set<() => void>();

function update(value: boolean) {
  reduced = value;
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void) {
  if (!watching) {
    watching = true;
    AccessibilityInfo.addEventListener('reduceMotionChanged', update);
    // Without an answer things move.
    AccessibilityInfo.isReduceMotionEnabled().then(update, () => undefined);
  }
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

/** The person's wish to see less movement, as the system keeps it. */
export const useReducedMotion = (): boolean =>
  useSyncExternalStore(subscribe, () => reduced);
