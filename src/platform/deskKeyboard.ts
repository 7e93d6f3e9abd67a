import type { DeskKeyboard } from './deskKeyboard.types';

export const deskKeyboard: DeskKeyboard = {
  isThere: () => false,
  isStepping: () => false,
  sends: () => false,
  steps: () => 0,
  onArrow: () => () => undefined,
  onKeyIn: () => () => undefined,
};
