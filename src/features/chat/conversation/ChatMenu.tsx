import { useState } from 'react';

import {
  ChatActionsSheet,
  type ChatActionKey,
} from '../actions/ChatActionsSheet';
import { useIsBlocked } from '../../people/useIsBlocked';
import { WallpaperPickerSheet } from '../wallpaper/WallpaperPickerSheet';
import { chatMenuActions, type MenuChat } from './chatMenuActions';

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
  const isBlocked = useIsBlocked(isOpen ? chat.peerUserId : null);
  const menu = chatMenuActions(chat);
  const actions: Record<ChatActionKey, () => void> = {
    search: onSearch,
    mute: menu.toggleMute,
    disappearing: menu.chooseLifetime,
    wallpaper: () => setIsPicking(true),
    clear: menu.deleteChat,
    block: menu.block,
    unblock: () => menu.unblock(peer.displayName),
  };
  return (
    <>
      <ChatActionsSheet
        visible={isOpen}
        peer={peer}
        muted={chat.isMuted}
        blocked={isBlocked}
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
