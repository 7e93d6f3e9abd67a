import {
  useEffect,
  useRef,
  useState,
  type Dispatch,
  type SetStateAction,
} from 'react';

import { useStableCallback } from '../../../components/useStableCallback';
import {
  getConversationDraft,
  saveConversationDraft,
} from '../../../database/dao/draftsDao';
import { chatsChanged } from '../../../services/chatChanges';
import { toSentText, toTypedText } from '../emoji/customEmoji';

const SAVE_AFTER_MS = 250;

export type Draft = {
  text: string;
  setText: Dispatch<SetStateAction<string>>;
  /** Empties the field and what is stored of it. */
  clear: () => void;
  /** Back into the field, or to where the chat finds it when it is opened. */
  putBack: (text: string) => void;
};

const save = (conversationId: string, text: string) =>
  saveConversationDraft(conversationId, toSentText(text)).catch(
    (error: unknown) =>
      console.warn('[Conversation] Could not keep the draft:', error),
  );

const join = (...texts: string[]) =>
  texts.filter((text) => text !== '').join('\n');

/** What is being written, kept until it is sent. `begin`: words to start with. */
export function useDraft(conversationId: string, begin: string): Draft {
  const [text, setText] = useState(begin);
  const [begunWith, setBegunWith] = useState(begin);
  if (begin !== begunWith) {
    setBegunWith(begin);
    if (begin !== '') setText(begin);
  }
  /** What needs no saving; null until the database was asked. */
  const stored = useRef<string | null>(null);
  const isOpen = useRef(true);

  const store = useStableCallback(async () => {
    if (stored.current === null || stored.current === text) return;
    stored.current = text;
    await save(conversationId, text);
  });

  // Words that were put there take nobody's draft away.
  useEffect(() => {
    if (begin !== '') stored.current = begin;
  }, [begin]);

  useEffect(() => {
    isOpen.current = true;
    getConversationDraft(conversationId)
      .then((draft) => {
        stored.current ??= toTypedText(draft);
        if (draft !== '') setText((typed) => typed || toTypedText(draft));
      })
      .catch(() => {
        stored.current ??= '';
      });
    return () => {
      isOpen.current = false;
      // The last letters, too. The list shows what waits in a chat.
      void store().then(() => chatsChanged([conversationId]));
    };
  }, [conversationId, store]);

  useEffect(() => {
    const timer = setTimeout(store, SAVE_AFTER_MS);
    return () => clearTimeout(timer);
  }, [text, store]);

  return {
    text,
    setText,
    clear: useStableCallback(() => {
      setText('');
      stored.current = '';
      void save(conversationId, '');
    }),
    putBack: useStableCallback((lost: string) => {
      if (isOpen.current) setText((typed) => join(lost, typed));
      else
        void getConversationDraft(conversationId)
          .catch(() => '')
          .then((draft) => save(conversationId, join(lost, toTypedText(draft))))
          .then(() => chatsChanged([conversationId]));
    }),
  };
}
