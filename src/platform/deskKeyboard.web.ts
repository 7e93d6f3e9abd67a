import type { DeskKeyboard } from './deskKeyboard.types';

// Whoever points with a finger writes on the screen, too.
const mouse = window.matchMedia('(hover: hover) and (pointer: fine)');

export const deskKeyboard: DeskKeyboard = {
  isThere: () => mouse.matches,
  sends({ nativeEvent }) {
    const press = nativeEvent as unknown as KeyboardEvent;
    return (
      mouse.matches &&
      press.key === 'Enter' &&
      !press.shiftKey &&
      // It ends a word that is put together from several keys.
      !press.isComposing
    );
  },
};
