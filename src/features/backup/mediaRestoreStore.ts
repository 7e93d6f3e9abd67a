import { create } from 'zustand';

/** How far the files of a restored backup are. */
export const useMediaRestoreStore = create(() => ({
  running: false,
  done: 0,
  total: 0,
  waitingForWifi: false,
  /** Some had no room on this phone. They are tried again. */
  hasNoRoom: false,
}));
