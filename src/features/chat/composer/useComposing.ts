import { useEffect, useMemo, useRef } from 'react';
import type { TextInput } from 'react-native';

import { bringKeyboard } from '../../../components/bringKeyboard';
import { useStableCallback } from '../../../components/useStableCallback';
import { kindOf } from '../../../database/messageKinds';
import type { Message, MessageType } from '../../../database/records';
import { t } from '../../../i18n';
import { buildGifPayload, type GifResult } from '../../../media/gifs';
import { holdPage } from '../../../platform/pageHold';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import { onCardSent } from '../../../sync/cards';
import type { OutgoingMessage } from '../../../sync/outgoingMessages';
import type { OpenChat } from '../openChat/openChat';
import {
  type PickedItem,
  sendFiles as sendPicked,
  stickerItem,
} from '../sending/sendFiles';
import { sendText } from '../sending/sendText';
import { useAnswered } from './useAnswered';

const tellNotSent = (type: MessageType = 'text') =>
  showToast(t('chat', kindOf(type).notSent), 'error');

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
  else tellNotSent(messageType);
}

/** What the next message answers, and how it leaves. */
export function useComposing(chat: OpenChat) {
  const { id, ownUserId, topics } = chat;
  const field = useRef<TextInput>(null);
  const [replyTo, setReplyTo] = useAnswered();
  useEffect(
    () =>
      onCardSent((message) => {
        if (message.conversationId === id) topics.outgoing.show(message);
      }),
    [id, topics],
  );

  /** Answers what is quoted. False when the phone couldn't keep it. */
  async function say(
    message: Pick<OutgoingMessage, 'content' | 'messageType' | 'draft'>,
  ): Promise<boolean> {
    const { content, messageType = 'text' } = message;
    setReplyTo(null);
    try {
      await sendText(topics.outgoing, {
        ...message,
        content: topics.tag(messageType, content),
        conversationId: id,
        senderId: ownUserId,
        replyToMessageId: replyTo?.id ?? null,
      });
      return true;
    } catch (error) {
      console.warn('[Conversation] Could not store the message:', error);
      tellNotSent(message.messageType);
      return false;
    }
  }

  async function sendAll(items: PickedItem[]): Promise<PickedItem[]> {
    const letGo = holdPage();
    const tagged = new Map(
      items.map((item) => {
        const caption = topics.tag(item.messageType, item.caption);
        return [{ ...item, caption }, item];
      }),
    );
    const notKept = await sendPicked({ id, ownUserId, feed: topics.outgoing }, [
      ...tagged.keys(),
    ]);
    letGo();
    const failed = notKept.flatMap((item) => tagged.get(item) ?? []);
    tellOfFailed(failed, items);
    return failed;
  }

  const cancelReply = useStableCallback(() => setReplyTo(null));
  const reply = useStableCallback((message: Message) => {
    setReplyTo(message);
    bringKeyboard(field);
  });
  /** False when the phone couldn't keep the text. */
  const send = useStableCallback((text: string, draft: string) =>
    say({ content: text, draft }),
  );
  const sendGif = useStableCallback(
    (gif: GifResult) =>
      void say({ messageType: 'gif', content: buildGifPayload(gif) }),
  );
  /** Tells of those that couldn't be kept, and returns them. */
  const sendFiles = useStableCallback(sendAll);
  const sendSticker = useStableCallback(
    (uri: string) => void sendAll([stickerItem(uri)]),
  );
  return useMemo(
    () => ({
      field,
      replyTo,
      cancelReply,
      reply,
      send,
      sendGif,
      sendFiles,
      sendSticker,
    }),
    [replyTo, cancelReply, reply, send, sendGif, sendFiles, sendSticker],
  );
}

export type Composing = ReturnType<typeof useComposing>;
