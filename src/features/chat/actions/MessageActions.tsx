import { useState } from 'react';

import {
  setMessagePinned,
  setMessageStarred,
} from '../../../database/dao/messagesDao';
import type { Message, Reaction } from '../../../database/records';
import { t } from '../../../i18n';
import { clipboard } from '../../../platform/clipboard';
import { showAlert } from '../../../store/dialogs';
import { chatsChanged } from '../../../sync/chatChanges';
import { EditHistorySheet } from './EditHistorySheet';
import { forwardMessage } from './forwardMessage';
import { ForwardPickerSheet } from './ForwardPickerSheet';
import type { ActionKey } from './messageActions';
import { MessageActionsSheet } from './MessageActionsSheet';
import { writtenText } from './writtenText';

type Props = {
  /** Whose actions are offered; null while none are. */
  message: Message | null;
  reactions: readonly Reaction[];
  ownUserId: string;
  onClose: () => void;
  onReply: (message: Message) => void;
  onEdit: (message: Message) => void;
  onDelete: (message: Message) => void;
  /** It is starred, pinned, or no longer so. */
  onMarked: (message: Message) => void;
  onToggleReaction: (messageId: string, emoji: string) => void;
};

async function copy(message: Message): Promise<void> {
  const text = writtenText(message);
  if (!text) showAlert(t('chat', 'nothingToCopy'), t('chat', 'noTextToCopy'));
  else await clipboard.writeTextAsync(text);
}

/** Offers what can be done with a message, and does what needs no one else. */
export function MessageActions({
  message,
  reactions,
  ownUserId,
  onClose,
  onReply,
  onEdit,
  onDelete,
  onMarked,
  onToggleReaction,
}: Props) {
  const [forwarded, setForwarded] = useState<Message | null>(null);
  const [earlier, setEarlier] = useState<Message | null>(null);

  async function mark(marked: Message, store: () => Promise<void>) {
    await store();
    onMarked(marked);
    chatsChanged([marked.conversationId]);
  }

  function run(key: ActionKey, chosen: Message): void | Promise<void> {
    const { id, conversationId, starred, pinnedAt } = chosen;
    switch (key) {
      case 'reply':
        return onReply(chosen);
      case 'edit':
        return onEdit(chosen);
      case 'delete':
        return onDelete(chosen);
      case 'copy':
        return copy(chosen);
      case 'forward':
        return setForwarded(chosen);
      case 'history':
        return setEarlier(chosen);
      case 'star':
        return mark(chosen, () => setMessageStarred(id, !starred));
      case 'pin':
        return mark(chosen, () =>
          setMessagePinned(
            conversationId,
            id,
            pinnedAt ? null : new Date().toISOString(),
          ),
        );
    }
  }

  return (
    <>
      <MessageActionsSheet
        message={message}
        reactions={reactions}
        selfUserId={ownUserId}
        onClose={onClose}
        onAction={(key, chosen) => {
          onClose();
          Promise.resolve(run(key, chosen)).catch((error: unknown) =>
            console.warn(`[Conversation] Could not ${key} a message:`, error),
          );
        }}
        onToggleReaction={onToggleReaction}
      />
      <ForwardPickerSheet
        visible={forwarded !== null}
        title={t('sheets', 'forwardTo')}
        onClose={() => setForwarded(null)}
        onSelect={(conversationId) => {
          setForwarded(null);
          if (forwarded)
            void forwardMessage(forwarded, conversationId, ownUserId);
        }}
      />
      <EditHistorySheet message={earlier} onClose={() => setEarlier(null)} />
    </>
  );
}
