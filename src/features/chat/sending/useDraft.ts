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
import { holdWords } from '../../../sync/unstoredWords';
import { toSentText, toTypedText } from '../emoji/customEmoji';

const SAVE_AFTER_MS = 250;

export type Draft = {
  text: string;
  setText: Dispatch<SetStateAction<string>>;
  read: () => string;
  /**
   * Empties the field. What is stored of it stays until the message is stored,
   * which has to name it: that is the result.
   */
  handOver: () => string;
  /**
   * Back into the field, or to where the chat finds it when it is opened.
   * `inPlaceOf`: the draft that it grew out of.
   */
  putBack: (text: string, inPlaceOf?: string) => void;
  /** Comes from elsewhere, and stands behind what is written here. */
  add: (text: string) => Promise<void>;
  /** Has gone in another way. What was written behind it stays. */
  takeOut: (text: string) => void;
};

/** For words that were written elsewhere, and belong here after all. */
export type Words = Pick<Draft, 'read' | 'handOver' | 'putBack' | 'add'>;

const withBack = (draft: string, lost: string, inPlaceOf: string) =>
  draft === '' || draft === inPlaceOf ? lost : `${lost}\n${draft}`;

const withAdded = (draft: string, added: string) =>
  draft.trim() === '' ? added : `${draft.trimEnd()}\n${added}`;

const without = (draft: string, gone: string) =>
  draft.startsWith(gone) ? draft.slice(gone.length).trimStart() : draft;

/** For a chat which is closed by now. */
async function changeStored(
  conversationId: string,
  change: (draft: string) => string,
) {
  const draft = toTypedText(await getConversationDraft(conversationId));
  const changed = change(draft);
  if (changed !== draft)
    await saveConversationDraft(conversationId, toSentText(changed));
  chatsChanged([conversationId]);
}

const report = (error: unknown) =>
  console.warn('[Conversation] Could not keep the draft:', error);

/**
 * What is being written, kept until it is sent. `begin`: words to start with.
 * `listed`: the draft as the list has it, which may be a moment old.
 */
export function useDraft(
  conversationId: string,
  begin: string,
  listed: string,
): Draft {
  const [text, setText] = useState(() => begin || toTypedText(listed));
  const [begunWith, setBegunWith] = useState(begin);
  if (begin !== begunWith) {
    setBegunWith(begin);
    if (begin !== '') setText(begin);
  }
  /** Holds until the database was asked, unless somebody has written on. */
  const guessed = useRef(begin === '' ? text : null);
  /** What needs no saving; null until the database was asked. */
  const stored = useRef<string | null>(null);
  const noteStored = useRef(() => {});
  /** The list shows another draft, or none. */
  const isNews = useRef(false);
  const isOpen = useRef(true);
  const asked = useRef<Promise<void>>(undefined);

  const store = useStableCallback(async () => {
    if (stored.current === null || stored.current === text) return;
    const done = noteStored.current;
    stored.current = text;
    isNews.current = true;
    await saveConversationDraft(conversationId, toSentText(text)).then(
      done,
      report,
    );
  });

  /** Before the stored draft was known, nothing could be kept. */
  const storeTyped = useStableCallback(async () => {
    if (text !== '') await store();
  });

  // Words that were put there take nobody's draft away.
  useEffect(() => {
    if (begin !== '') stored.current = begin;
  }, [begin]);

  useEffect(() => {
    isOpen.current = true;
    asked.current = getConversationDraft(conversationId)
      .then((sent) => {
        const draft = toTypedText(sent);
        stored.current ??= draft;
        setText((typed) => (typed === guessed.current ? draft : typed));
      })
      .catch(() => {
        stored.current ??= '';
      })
      .finally(storeTyped);
    return () => {
      isOpen.current = false;
      // The last letters, too. The list shows what waits in a chat.
      void store().then(() => {
        if (isNews.current) chatsChanged([conversationId]);
      });
    };
  }, [conversationId, store, storeTyped]);

  useEffect(() => {
    const known = stored.current ?? guessed.current;
    if (text === known) noteStored.current();
    else
      noteStored.current = holdWords({
        conversationId,
        draft: toSentText(text),
      });
    const timer = setTimeout(store, SAVE_AFTER_MS);
    return () => clearTimeout(timer);
  }, [conversationId, text, store]);

  return {
    text,
    setText,
    read: useStableCallback(() => text),
    handOver: useStableCallback(() => {
      void store();
      stored.current = '';
      setText('');
      return toSentText(text);
    }),
    putBack: useStableCallback((lost: string, inPlaceOf = '') => {
      if (isOpen.current) setText((typed) => withBack(typed, lost, inPlaceOf));
      else
        changeStored(conversationId, (draft) =>
          draft === lost ? draft : withBack(draft, lost, inPlaceOf),
        ).catch(report);
    }),
    add: useStableCallback(async (added: string) => {
      // Words that came before it would count as written in its place.
      await asked.current;
      if (isOpen.current) setText((typed) => withAdded(typed, added));
      else
        await changeStored(conversationId, (draft) =>
          withAdded(draft, added),
        ).catch(report);
    }),
    takeOut: useStableCallback((gone: string) => {
      if (isOpen.current) setText((typed) => without(typed, gone));
      else
        changeStored(conversationId, (draft) => without(draft, gone)).catch(
          report,
        );
    }),
  };
}
