import { useRef } from 'react';
import type { TextInput } from 'react-native';

import { bringKeyboard } from '../../../components/bringKeyboard';
import { useStableCallback } from '../../../components/useStableCallback';
import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { showToast } from '../../../store/toasts';
import type { OpenChat } from '../conversation/openChat';
import { sendText } from './sendText';
import { useAnswered } from './useAnswered';

/** What the next message answers, and how it leaves. */
export function useComposing({ id, ownUserId, feed }: OpenChat) {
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
  };
}

export type Composing = ReturnType<typeof useComposing>;
