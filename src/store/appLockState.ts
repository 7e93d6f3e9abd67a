import { create } from 'zustand';

/**
 * Whether the application's lock lies over everything. Only the lock changes it.
 * While it does, nothing below takes keys or taps, nothing else stands above it,
 * and nobody sees a chat.
 */
export const useAppLockState = create<{ locked: boolean }>()(() => ({
  locked: false,
}));

export const isAppLocked = (): boolean => useAppLockState.getState().locked;
