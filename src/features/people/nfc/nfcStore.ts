import { create } from 'zustand';

import type { ProfileMatch } from '../peopleService';

/** How far this phone has got with the last one that touched it. */
type Touch =
  | { phase: 'ready' }
  | { phase: 'connecting'; name: string | null }
  | { phase: 'found'; person: ProfileMatch; isSaved: boolean };

type NfcState = {
  touch: Touch;
  /** "Add by NFC" is in front and shows everything itself. */
  isScreenActive: boolean;
};

export const useNfcStore = create<NfcState>()(() => ({
  touch: { phase: 'ready' },
  isScreenActive: false,
}));

export const setTouch = (touch: Touch): void => useNfcStore.setState({ touch });

export const forgetTouch = (): void => setTouch({ phase: 'ready' });
