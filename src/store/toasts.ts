import { create } from 'zustand';

export type ToastTone = 'neutral' | 'success' | 'error';

type ToastState = {
  message: string | null;
  tone: ToastTone;
  /** Grows with every toast: the same text again gets its full time. */
  nonce: number;
  show: (message: string, tone?: ToastTone) => void;
  hide: () => void;
};

export const useToastStore = create<ToastState>()((set) => ({
  message: null,
  tone: 'neutral',
  nonce: 0,
  show: (message, tone = 'neutral') =>
    set(({ nonce }) => ({ message, tone, nonce: nonce + 1 })),
  hide: () => set({ message: null }),
}));

/** One short message at the top; it takes the place of the last one. */
export const showToast = (message: string, tone?: ToastTone): void =>
  useToastStore.getState().show(message, tone);
