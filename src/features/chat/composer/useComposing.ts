import { useRef } from 'react';
import type { TextInput } from 'react-native';

import { bringKeyboard } from '../../../components/bringKeyboard';
import { useStableCallback } from '../../../components/useStableCallback';
import type { Message, MessageType } from '../../../database/records';
import { t } from '../../../i18n';
import { holdPage } from '../../../platform/pageHold';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import type { OpenChat } from '../conversation/openChat';
import { type PickedItem, sendFiles } from './sendFiles';
import { sendText } from './sendText';
import { useAnswered } from './useAnswered';

const NOT_SENT = {
  image: 'photoFailed',
  view_once_image: 'photoFailed',
  video: 'videoFailed',
  gif: 'gifNotSent',
  sticker: 'stickerNotSent',
} as const;

const notSent = (type: MessageType) =>
  type in NOT_SENT ? NOT_SENT[type as keyof typeof NOT_SENT] : 'notSent';

function tellOfFailed(failed: PickedItem[], all: PickedItem[]): void {
  const [first] = failed;
  if (!first) return;
  const { messageType } = first;
  if (all.length > 1)
    showToast(
      t('chat', 'someNotSent', { count: failed.length, all: all.length }),
      'error',
    );
  else if (messageType === 'document')
    showAlert(t('chat', 'cannotSendDocument'), t('chat', 'documentUnreadable'));
  else showToast(t('chat', notSent(messageType)), 'error');
}

/** What the next message answers, and how it leaves. */
export function useComposing(chat: OpenChat) {
  const { id, ownUserId, feed } = chat;
  const field = useRef<TextInput>(null);
  const [replyTo, setReplyTo] = useAnswered();

  return {
    field,
    replyTo,
    cancelReply: () => setReplyTo(null),
    reply: useStableCallback((message: Message) => {
      setReplyTo(message);
      bringKeyboard(field);
    }),
    /** False when the phone couldn't keep the text. */
    send: useStableCallback(
      async (text: string, draft: string): Promise<boolean> => {
        setReplyTo(null);
        try {
          await sendText(feed, {
            conversationId: id,
            senderId: ownUserId,
            content: text,
            replyToMessageId: replyTo?.id ?? null,
            draft,
          });
          return true;
        } catch (error) {
          console.warn('[Conversation] Could not store the message:', error);
          showToast(t('chat', 'notSent'), 'error');
          return false;
        }
      },
    ),
    /** Tells of those that couldn't be kept, and returns them. */
    sendFiles: useStableCallback(async (items: PickedItem[]) => {
      const letGo = holdPage();
      const failed = await sendFiles(chat, items);
      letGo();
      tellOfFailed(failed, items);
      return failed;
    }),
  };
}

export type Composing = ReturnType<typeof useComposing>;
