import type { DeskKeyboard } from './deskKeyboard.types';

export const deskKeyboard: DeskKeyboard = {
  isThere: () => false,
  sends: () => false,
  steps: () => 0,
  onArrow: () => () => undefined,
  onKeyIn: () => () => undefined,
};
