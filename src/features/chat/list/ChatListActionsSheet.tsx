/*
 * Builds the menu of one chat and hands the choice back together with that chat. Labels and icons
 * follow the chat's present state, so one key stands for both directions, such as pin and unpin.
 * Nothing is changed here; whoever gets onAction carries it out.
 */
import {
  OptionsSheet,
  type SheetOption,
} from '../../../components/OptionsSheet';
import type { ConversationPreview } from '../../../database/records';
import { t } from '../../../i18n';
import { isChatLocked } from '../../../services/chatLock';
import type { ChatAction } from './chatActions';
import { isMuted } from './isMuted';

/**
 * The wallpaper is no ChatAction, so whoever handles onAction has to tell it apart first.
 */
type SheetAction = ChatAction | 'wallpaper';

function optionsFor(chat: ConversationPreview): SheetOption<SheetAction>[] {
  const isUnread = chat.unreadCount > 0;
  const muted = isMuted(chat);
  const locked = isChatLocked(chat.id);
  // Seven options, and eight for a group: the spread adds the exit just before the deletion, or
  // nothing at all.
  return [
    {
      key: 'pin',
      label: t('chatMenu', chat.pinnedAt ? 'unpin' : 'pin'),
      icon: chat.pinnedAt ? 'pin' : 'pin-outline',
    },
    {
      key: 'archive',
      label: t('chatMenu', chat.archivedAt ? 'unarchive' : 'archive'),
      icon: chat.archivedAt ? 'archive' : 'archive-outline',
    },
    {
      key: 'mute',
      label: t('chatMenu', muted ? 'unmute' : 'mute'),
      icon: muted ? 'notifications-off' : 'notifications-off-outline',
    },
    {
      key: 'unread',
      label: t('chatMenu', isUnread ? 'markRead' : 'markUnread'),
      icon: isUnread ? 'mail-open-outline' : 'mail-unread-outline',
    },
    {
      key: 'lock',
      label: t('chatMenu', locked ? 'unlock' : 'lock'),
      icon: locked ? 'lock-open-outline' : 'lock-closed-outline',
    },
    {
      key: 'wallpaper',
      label: t('chatMenu', 'wallpaper'),
      icon: 'color-palette-outline',
    },
    ...(chat.kind === 'group'
      ? [
          {
            key: 'exit' as const,
            label: t('chatMenu', 'exitAndDelete'),
            icon: 'exit-outline' as const,
            destructive: true,
          },
        ]
      : []),
    {
      key: 'delete',
      label: t('chatMenu', 'deleteChat'),
      icon: 'trash-outline',
      destructive: true,
    },
  ];
}

type Props = {
  /** Null while the sheet is closed. */
  chat: ConversationPreview | null;
  onClose: () => void;
  /**
   * Gets the key alone, not the direction: 'mute' comes for a muted chat too, and the receiver has
   * to look at the chat.
   */
  onAction: (action: SheetAction, chat: ConversationPreview) => void;
};

/** What can be done with a chat from the list. */
export function ChatListActionsSheet({ chat, onClose, onAction }: Props) {
  // A null chat closes the sheet, empties its options and makes a late choice do nothing. An empty
  // title falls back to the general word as well.
  return (
    <OptionsSheet
      visible={chat !== null}
      title={chat?.title || t('chatList', 'chat')}
      options={chat ? optionsFor(chat) : []}
      onClose={onClose}
      closeLabel={t('chatMenu', 'closeActions')}
      onSelect={(action) => chat && onAction(action, chat)}
    />
  );
}
