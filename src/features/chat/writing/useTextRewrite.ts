import {
  useEffect,
  useRef,
  type Dispatch,
  type RefObject,
  type SetStateAction,
} from 'react';
import type { TextInput } from 'react-native';

import { bringKeyboard } from '../../../components/bringKeyboard';
import { useStableCallback } from '../../../components/useStableCallback';
import {
  replaceFinishedWithPalestine,
  replaceWithPalestine,
} from './textRewrite';
import { askAboutRewrite } from './textRewriteNotice';

/** A question in the middle of a word would swallow letters. */
const PAUSE_MS = 600;
const ASK_AGAIN_AFTER_MS = 8_000;

type Writing = {
  text: string;
  setText: Dispatch<SetStateAction<string>>;
  field: RefObject<TextInput | null>;
};

/**
 * Changes a name in what is written, never unseen: the person hears of it
 * before the text goes and may keep their own words, which then holds until
 * the text has gone.
 */
export function useTextRewrite({ text, setText, field }: Writing) {
  const kept = useRef<boolean>(undefined);
  const askedAt = useRef(-Infinity);
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(pause.current), []);

  /** A draft that still has the name was kept when it was written. */
  const isKept = () =>
    (kept.current ??= replaceFinishedWithPalestine(text) !== text);

  function ask(accept: () => void, keep: () => void): void {
    const isWriting = field.current?.isFocused();
    const thenGoOn = (answer: () => void) => () => {
      answer();
      if (isWriting) bringKeyboard(field);
    };
    askAboutRewrite({ onAccept: thenGoOn(accept), onKeep: thenGoOn(keep) });
  }

  const explain = useStableCallback(() => {
    const changed = replaceFinishedWithPalestine(text);
    if (changed === text) return;
    askedAt.current = Date.now();
    setText(changed);
    ask(
      () => undefined,
      () => {
        kept.current = true;
        setText((now) => now.replace(changed, () => text));
      },
    );
  });

  return {
    /** Words that nobody typed have come into the field. */
    afterAdding: useStableCallback((): void => {
      clearTimeout(pause.current);
      if (!isKept()) pause.current = setTimeout(explain, PAUSE_MS);
    }),

    /** What the field shows of a text that is being typed. */
    whileTyping: useStableCallback((typed: string): string => {
      clearTimeout(pause.current);
      if (typed === '') {
        kept.current = false;
        askedAt.current = -Infinity;
      }
      if (isKept()) return typed;
      if (Date.now() - askedAt.current <= ASK_AGAIN_AFTER_MS)
        return replaceFinishedWithPalestine(typed);
      pause.current = setTimeout(explain, PAUSE_MS);
      return typed;
    }),

    /**
     * Hands on the text to send, once the person knows what it says. `send`
     * tells whether it is on its way.
     */
    beforeSending: useStableCallback(
      (send: (text: string) => Promise<boolean>): void => {
        clearTimeout(pause.current);
        const go = async (words: string, asTyped: boolean) => {
          kept.current = false;
          askedAt.current = -Infinity;
          if (!(await send(words))) kept.current = asTyped;
        };
        const changed = replaceWithPalestine(text);
        if (changed === text || isKept()) void go(text, isKept());
        else
          ask(
            () => void go(changed, false),
            () => void go(text, true),
          );
      },
    ),
  };
}
