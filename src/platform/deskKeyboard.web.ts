import type { DeskKeyboard } from './deskKeyboard.types';

// Whoever points with a finger writes on the screen, too.
const mouse = window.matchMedia('(hover: hover) and (pointer: fine)');

let isTabDown = false;
for (const change of ['keydown', 'keyup'])
  window.addEventListener(
    change,
    (event) => {
      isTabDown =
        change === 'keydown' && (event as KeyboardEvent).key === 'Tab';
    },
    { capture: true },
  );

export const deskKeyboard: DeskKeyboard = {
  isThere: () => mouse.matches,
  isStepping: () => isTabDown,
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
  steps({ nativeEvent }) {
    const { key, shiftKey } = nativeEvent as unknown as KeyboardEvent;
    if (!mouse.matches || shiftKey) return 0;
    return key === 'ArrowUp' ? -1 : key === 'ArrowDown' ? 1 : 0;
  },
  onArrow(handle) {
    function listener({ key, target }: KeyboardEvent) {
      const isSlider =
        target instanceof Element && target.closest('[role=slider]') !== null;
      if (isSlider) return;
      if (key === 'ArrowLeft') handle(-1);
      if (key === 'ArrowRight') handle(1);
    }
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  },
  onKeyIn(view, handle) {
    function listener({
      key,
      repeat,
      ctrlKey,
      metaKey,
      altKey,
    }: KeyboardEvent) {
      const top = [...document.querySelectorAll('[aria-modal=true]')].at(-1);
      // In browsers a view is its element.
      const element = view.current as unknown as HTMLElement | null;
      if (element?.closest('[inert]')) return;
      if (repeat || ctrlKey || metaKey || altKey || !top?.contains(element))
        return;
      handle(key);
    }
    // First of all: the lock keeps the keys to itself.
    window.addEventListener('keydown', listener, { capture: true });
    return () =>
      window.removeEventListener('keydown', listener, { capture: true });
  },
};
