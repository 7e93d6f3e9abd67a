import { create } from 'zustand';

/** Whether the gradient header lies under the status bar right now. */
export const useCanopyFocusStore = create<{ inFront: boolean }>()(() => ({
  inFront: false,
}));
