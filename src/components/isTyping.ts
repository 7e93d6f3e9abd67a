import { Keyboard } from 'react-native';

/** Somebody has a field before them to write in. */
export const isTyping = (): boolean => Keyboard.isVisible();
