import { create } from 'zustand';

import type { SharedContent } from '../platform/sharedContent.types';

type ShareStore = {
  /** Another application hands something over, which may take a while. */
  arriving: boolean;
  /** Waits for the chat that takes it. */
  pending: SharedContent | null;
  /** The person is to choose that chat. */
  picking: boolean;
  /** Also what a chat couldn't take: the person chooses another. */
  receive: (content: SharedContent) => void;
  /** The chat is chosen, and opens. */
  choose: () => void;
  /** Nobody gets it. */
  cancel: () => void;
  /** Null when nothing waits for an open chat: the newest may be for another. */
  take: () => SharedContent | null;
};

/** What was shared with the application, until a chat has it. */
export const useShareStore = create<ShareStore>()((set, get) => ({
  arriving: false,
  pending: null,
  picking: false,
  receive: (pending) => set({ pending, picking: true }),
  choose: () => set({ picking: false }),
  cancel: () => set({ pending: null, picking: false }),
  take() {
    const { pending, picking } = get();
    if (picking) return null;
    set({ pending: null });
    return pending;
  },
}));
