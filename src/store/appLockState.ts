import { create } from 'zustand';

type AppLockState = {
  /** The person uses it, so that it can come at any time. */
  isOn: boolean;
  locked: boolean;
  /** A call stands above it, or above a window that is open. */
  callAbove: boolean;
};

/**
 * Whether the application's lock lies over everything. Only the lock changes it.
 * While it does, nothing below takes keys or taps, nothing else stands above it
 * but a call, and nobody sees a chat.
 */
export const useAppLockState = create<AppLockState>()(() => ({
  isOn: false,
  locked: false,
  callAbove: false,
}));

export const isAppLocked = (): boolean => useAppLockState.getState().locked;

/** A call opens nothing but itself: whoever leaves it meets the lock. */
export const setCallAbove = (callAbove: boolean): void =>
  useAppLockState.setState({ callAbove });

export const isCallAbove = (): boolean => useAppLockState.getState().callAbove;

let openWindows = 0;

/** Called by what covers the whole page. Returns what it calls when it closes. */
export function noteWindow(): () => void {
  openWindows += 1;
  return () => {
    openWindows -= 1;
  };
}

/** No screen would be seen then. */
export const isWindowOpen = (): boolean => openWindows > 0;
