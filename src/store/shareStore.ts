import { create } from 'zustand';

import type { SharedContent } from '../platform/sharedContent.types';

type ShareStore = {
  /** Waits for the chat that takes it. */
  pending: SharedContent | null;
  /** The person is to choose that chat. */
  picking: boolean;
  receive: (content: SharedContent) => void;
  cancel: () => void;
  /** Null when nothing waits. */
  take: () => SharedContent | null;
};

const NOTHING = { pending: null, picking: false };

/** What was shared with the application, until a chat has it. */
export const useShareStore = create<ShareStore>()((set, get) => ({
  ...NOTHING,
  receive: (pending) => set({ pending, picking: true }),
  cancel: () => set(NOTHING),
  take() {
    const { pending } = get();
    set(NOTHING);
    return pending;
  },
}));
