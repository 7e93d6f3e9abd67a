import { create } from 'zustand';

import { secureStore } from '../platform/secureStore';

const KEY = 'ovu_wendral_block_screenshots';

type Screenshots = {
  /** Nobody takes pictures of any screen, whichever account is in use. */
  blockAll: boolean;
  load: () => Promise<void>;
  setBlockAll: (blockAll: boolean) => Promise<void>;
};

let choices = 0;

export const useScreenshotStore = create<Screenshots>()((set) => ({
  blockAll: false,
  async load() {
    const before = choices;
    const stored = await secureStore.getItemAsync(KEY).catch(() => undefined);
    // What can't be read, or was chosen meanwhile, changes nothing.
    if (stored === undefined || choices !== before) return;
    set({ blockAll: stored === 'true' });
  },
  async setBlockAll(blockAll) {
    choices += 1;
    set({ blockAll });
    await secureStore.setItemAsync(KEY, String(blockAll));
  },
}));
