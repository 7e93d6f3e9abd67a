import { useState } from 'react';
import { useStore } from 'zustand';

import type { Message, Reaction } from '../../../database/records';
import { MessageActions } from '../actions/MessageActions';
import { confirmDelete } from './confirmDelete';
import { EditDialog } from './EditDialog';
import type { OpenChat } from './openChat';

type Props = {
  /** Null while the menu is closed. */
  message: Message | null;
  chat: OpenChat;
  onClose: () => void;
  onReply: (message: Message) => void;
  onToggleReaction: (messageId: string, emoji: string) => void;
};

const NO_REACTIONS: Reaction[] = [];

/** What can be done with one message, and the dialogs that some of it needs. */
export function MessageMenu({
  message,
  chat: { feed, ownUserId },
  onClose,
  onReply,
  onToggleReaction,
}: Props) {
  const [edited, setEdited] = useState<Message | null>(null);
  const reactions = useStore(
    feed.store,
    (state) => state.reactions.get(message?.id ?? '') ?? NO_REACTIONS,
  );
  const reload = (changed: Message) => void feed.reload(changed.id);
  return (
    <>
      <MessageActions
        message={message}
        reactions={reactions}
        ownUserId={ownUserId}
        onClose={onClose}
        onReply={onReply}
        onEdit={setEdited}
        onDelete={(chosen) =>
          confirmDelete(chosen, {
            // What is gone for everyone can only leave this phone as well.
            isOwn: chosen.senderId === ownUserId && !chosen.deletedAt,
            onDone: () => reload(chosen),
          })
        }
        onMarked={reload}
        onToggleReaction={onToggleReaction}
      />
      <EditDialog
        message={edited}
        onClose={() => setEdited(null)}
        onSaved={reload}
      />
    </>
  );
}
