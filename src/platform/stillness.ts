import type { Stillness } from './stillness.types';

let touchedAt = 0;
const note = (): void => {
  touchedAt = Date.now();
};

export const noteTouches: Stillness['noteTouches'] = {
  onTouchStart: note,
  onTouchEnd: note,
};

export const stillFor: Stillness['stillFor'] = () => Date.now() - touchedAt;
