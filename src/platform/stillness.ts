import type { Stillness } from './stillness.types';

/** A finger moves a list and throws it; by then it mostly stands again. */
const SCROLLING_MS = 2_000;

let touchedAt = 0;
const note = (): void => {
  touchedAt = Date.now();
};
/** A list has taken over the finger: nothing more is heard of it, not even its end. */
const noteScrolling = (): void => {
  touchedAt = Date.now() + SCROLLING_MS;
};

export const noteTouches: Stillness['noteTouches'] = {
  onTouchStart: note,
  onTouchEnd: note,
  onTouchCancel: noteScrolling,
};

export const stillFor: Stillness['stillFor'] = () => Date.now() - touchedAt;
