import { useEffect, useState } from 'react';
import { Keyboard } from 'react-native';

export function useKeyboardOpen(enabled: boolean): boolean {
  const [open, setOpen] = useState(false);
  useEffect(() => {
    if (!enabled) return;
    const shown = Keyboard.addListener('keyboardDidShow', () => setOpen(true));
    const gone = Keyboard.addListener('keyboardDidHide', () => setOpen(false));
    return () => {
      shown.remove();
      gone.remove();
    };
  }, [enabled]);
  return open;
}
