import type { Stillness } from './stillness.types';

let scrolledAt = 0;
const note = (): void => {
  scrolledAt = Date.now();
};
// That of any list, also one that a wheel moves.
window.addEventListener('scroll', note, { capture: true, passive: true });

export const noteTouches: Stillness['noteTouches'] = {};

export const stillFor: Stillness['stillFor'] = () => Date.now() - scrolledAt;
