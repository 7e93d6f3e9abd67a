import { useRef, useState } from 'react';
import type { TextInput } from 'react-native';

import { useTextRewrite } from './useTextRewrite';

/** What is said with a photo or a video, for a `SendPreviewBar`. */
export function useCaption(begin = '') {
  const [caption, setCaption] = useState(begin);
  const inputRef = useRef<TextInput>(null);
  const rewrite = useTextRewrite({
    text: caption,
    setText: setCaption,
    field: inputRef,
  });
  return {
    bar: {
      caption,
      onChangeCaption: (typed: string) =>
        setCaption(rewrite.whileTyping(typed)),
      inputRef,
    },
    /** Hands on the words to send, once the person knows what they say. */
    beforeSending: (send: (words: string) => void) =>
      rewrite.beforeSending(async (words) => {
        send(words.trim());
        return true;
      }),
  };
}
