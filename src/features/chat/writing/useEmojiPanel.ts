import { useEffect, useRef, useState, type RefObject } from 'react';
import { Keyboard, type TextInput } from 'react-native';

import { useStableCallback } from '../../../components/useStableCallback';
import { HAS_SCREEN_KEYBOARD, KEYBOARD_WAIT_MS } from '../emoji/keyboardPanel';

/** The emoji stand where the keyboard was, and the other way round. */
export function useEmojiPanel(fieldRef: RefObject<TextInput | null>) {
  const [isOpen, setIsOpen] = useState(false);
  const handOver = useRef<() => void>(undefined);
  useEffect(() => () => handOver.current?.(), []);
  const close = useStableCallback(() => setIsOpen(false));

  return {
    isOpen,
    close,
    open: useStableCallback(() => {
      handOver.current?.();
      setIsOpen(true);
      Keyboard.dismiss();
    }),
    /** The panel stays until the keyboard covers it, so that nothing jumps. */
    backToKeyboard: useStableCallback(() => {
      handOver.current?.();
      const end = () => {
        shown.remove();
        clearTimeout(timer);
      };
      const finish = () => {
        end();
        close();
      };
      const shown = Keyboard.addListener('keyboardDidShow', finish);
      const timer = setTimeout(
        finish,
        HAS_SCREEN_KEYBOARD ? KEYBOARD_WAIT_MS : 0,
      );
      handOver.current = end;
      fieldRef.current?.focus();
    }),
  };
}
