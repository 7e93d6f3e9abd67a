import type { PressAtOnce } from './pressAtOnce.types';

export const pressAtOnce: PressAtOnce = (press, setPressed) => ({
  onTouchStart() {
    setPressed(true);
    press();
  },
  onTouchEnd: () => setPressed(false),
  onTouchCancel: () => setPressed(false),
  // Screen readers press without a finger.
  accessibilityActions: [{ name: 'activate' }],
  onAccessibilityAction: press,
});
