import type { DeskKeyboard } from './deskKeyboard.types';

export const deskKeyboard: DeskKeyboard = {
  isThere: () => false,
  sends: () => false,
  onArrow: () => () => undefined,
};
