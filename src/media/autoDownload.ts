import { create } from 'zustand';

import { networkState } from '../platform/networkState';
import { secureStore } from '../platform/secureStore';
import { isOnSatellite } from '../services/networkMonitor';

const KEY = 'ovu_auto_download';

export type DownloadedKind = 'photos' | 'videos' | 'documents';
/** When files come by themselves: never means only at a tap. */
export type DownloadChoice = 'always' | 'wifi' | 'never';
type Policy = Record<DownloadedKind, DownloadChoice>;

/**
 * Photos, stickers and voice messages are smaller. What else somebody sends as one waits for
 * a tap: they come also where bytes cost money.
 */
export const MOST_UNASKED_BYTES = 32 * 1024 ** 2;

type AutoDownload = {
  policy: Policy;
  loaded: boolean;
  /** Reads the stored choice, once. */
  load: () => Promise<void>;
  setPolicy: (kind: DownloadedKind, choice: DownloadChoice) => void;
};

async function readStored(): Promise<Partial<Policy>> {
  try {
    return JSON.parse((await secureStore.getItemAsync(KEY)) ?? '{}');
  } catch {
    return {};
  }
}

/** One choice for the whole phone, whatever account is open. */
export const useAutoDownloadStore = create<AutoDownload>()((set, get) => ({
  policy: { photos: 'always', videos: 'wifi', documents: 'wifi' },
  loaded: false,
  async load() {
    if (get().loaded) return;
    const stored = await readStored();
    if (!get().loaded)
      set(({ policy }) => ({ policy: { ...policy, ...stored }, loaded: true }));
  },
  setPolicy(kind, choice) {
    const policy = { ...get().policy, [kind]: choice };
    set({ policy });
    secureStore
      .setItemAsync(KEY, JSON.stringify(policy))
      .catch((error: unknown) =>
        console.warn('[media] Could not keep the choice of downloads:', error),
      );
  },
}));

/** Whether bytes cost nothing here, as far as the phone can tell. */
export const isOnWifi = (): Promise<boolean> =>
  networkState.fetchAsync().then(
    ({ kind }) => kind === 'wifi',
    () => false,
  );

export async function mayAutoDownload(kind: DownloadedKind): Promise<boolean> {
  await useAutoDownloadStore.getState().load();
  // There a photo would take minutes, and hold up the words.
  if (isOnSatellite()) return false;
  const choice = useAutoDownloadStore.getState().policy[kind];
  return choice === 'always' || (choice === 'wifi' && (await isOnWifi()));
}
