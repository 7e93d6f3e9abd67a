import type { PressAtOnce } from './pressAtOnce.types';

export const pressAtOnce: PressAtOnce = (press, setPressed) => {
  const release = () => setPressed(false);
  const handlers = {
    onPointerDown({ button }: PointerEvent) {
      if (button !== 0) return;
      setPressed(true);
      press();
    },
    onPointerUp: release,
    onPointerLeave: release,
    onPointerCancel: release,
    // The click that follows would meet what has come in its place by then.
    onTouchEnd: (event: TouchEvent) => event.preventDefault(),
    // Keyboards and screen readers click without a pointer.
    onClick({ detail }: MouseEvent) {
      if (detail === 0) press();
    },
  };
  return handlers as object;
};
