import { create } from 'zustand';

export type ToastTone = 'neutral' | 'success' | 'error';

type ToastState = {
  message: string | null;
  tone: ToastTone;
  /** Grows with every toast: the same text again gets its full time. */
  nonce: number;
  /** It stood there long enough for a screen reader to have taken it. */
  isSaid: boolean;
  show: (message: string, tone?: ToastTone) => void;
  hide: () => void;
  markSaid: () => void;
};

export const useToastStore = create<ToastState>()((set) => ({
  message: null,
  tone: 'neutral',
  nonce: 0,
  isSaid: false,
  show: (message, tone = 'neutral') =>
    set(({ nonce }) => ({ message, tone, nonce: nonce + 1, isSaid: false })),
  hide: () => set({ message: null, isSaid: false }),
  markSaid: () => set({ isSaid: true }),
}));

/** One short message at the top; it takes the place of the last one. */
export const showToast = (message: string, tone?: ToastTone): void =>
  useToastStore.getState().show(message, tone);
