import { create } from 'zustand';

type UnreadBadges = {
  /** Chats with unread messages. */
  unreadChats: number;
  setUnreadChats: (unreadChats: number) => void;
  /** Calls that nobody took here, since the person last looked at the list. */
  missedCalls: number;
  setMissedCalls: (missedCalls: number) => void;
};

/** The counts on the tab bar. */
export const useUnreadBadgeStore = create<UnreadBadges>()((set) => ({
  unreadChats: 0,
  setUnreadChats: (unreadChats) => set({ unreadChats }),
  missedCalls: 0,
  setMissedCalls: (missedCalls) => set({ missedCalls }),
}));
