import { useRef } from 'react';

import { useStableCallback } from '../../../components/useStableCallback';
import {
  replaceFinishedWithPalestine,
  replaceWithPalestine,
} from '../text/textRewrite';
import { askAboutRewrite } from './textRewriteNotice';

/** Chats whose draft stays as it was typed, also when it is opened again. */
const keptAsTyped = new Set<string>();

/**
 * Changes a name in what is written, never unseen: the person hears of it
 * before the text goes and may keep their own words, which then holds until
 * the text has gone.
 */
export function useTextRewrite(
  conversationId: string,
  setText: (text: string) => void,
) {
  const wasExplained = useRef(false);

  return {
    /** What the field shows of a text that is being typed. */
    whileTyping: useStableCallback((typed: string): string => {
      if (typed === '') {
        keptAsTyped.delete(conversationId);
        wasExplained.current = false;
      }
      if (keptAsTyped.has(conversationId)) return typed;
      const shown = replaceFinishedWithPalestine(typed);
      if (shown === typed || wasExplained.current) return shown;
      wasExplained.current = true;
      askAboutRewrite({
        onKeep: () => {
          keptAsTyped.add(conversationId);
          setText(typed);
        },
      });
      return shown;
    }),

    /**
     * Hands on the text to send, once the person knows what it says. `send`
     * tells whether it is on its way.
     */
    beforeSending: useStableCallback(
      (typed: string, send: (text: string) => Promise<boolean>): void => {
        wasExplained.current = false;
        const sendAsTyped = async () => {
          keptAsTyped.delete(conversationId);
          if (!(await send(typed))) keptAsTyped.add(conversationId);
        };
        const rewritten = replaceWithPalestine(typed);
        if (rewritten === typed) void send(typed);
        else if (keptAsTyped.has(conversationId)) void sendAsTyped();
        else
          askAboutRewrite({
            onAccept: () => void send(rewritten),
            onKeep: () => void sendAsTyped(),
          });
      },
    ),
  };
}
