import { create } from 'zustand';

type UnreadBadges = {
  /** Chats with unread messages. */
  unreadChats: number;
  setUnreadChats: (unreadChats: number) => void;
};

/** The counts on the tab bar. */
export const useUnreadBadgeStore = create<UnreadBadges>()((set) => ({
  unreadChats: 0,
  setUnreadChats: (unreadChats) => set({ unreadChats }),
}));
