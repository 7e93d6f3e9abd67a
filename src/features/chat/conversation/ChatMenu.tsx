import { useState } from 'react';

import {
  ChatActionsSheet,
  type ChatActionKey,
} from '../actions/ChatActionsSheet';
import { WallpaperPickerSheet } from '../wallpaper/WallpaperPickerSheet';
import { useChatMenu, type MenuChat } from './useChatMenu';

type Props = {
  isOpen: boolean;
  onClose: () => void;
  onSearch: () => void;
  chat: MenuChat;
  peer: {
    displayName: string;
    username: string | null;
    avatarUrl: string | null;
  };
};

/** What can be done with the chat as a whole. */
export function ChatMenu({ isOpen, onClose, onSearch, chat, peer }: Props) {
  const [isPicking, setIsPicking] = useState(false);
  const { toggleMute, chooseLifetime, deleteChat, block } = useChatMenu(chat);
  const actions: Record<ChatActionKey, () => void> = {
    search: onSearch,
    mute: toggleMute,
    disappearing: chooseLifetime,
    wallpaper: () => setIsPicking(true),
    clear: deleteChat,
    block,
  };
  return (
    <>
      <ChatActionsSheet
        visible={isOpen}
        peer={peer}
        muted={chat.isMuted}
        onClose={onClose}
        onSelect={(key) => actions[key]()}
      />
      <WallpaperPickerSheet
        conversationId={isPicking ? chat.conversationId : null}
        onClose={() => setIsPicking(false)}
      />
    </>
  );
}
