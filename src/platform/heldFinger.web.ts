/**
 * A finger that still holds when a window opens under it would press what lies
 * there as soon as it is lifted.
 */
export function forgetHeldFinger(): void {
  const forget = (event: TouchEvent) => {
    // One that scrolls presses nothing.
    if (event.type === 'touchend' && event.cancelable) event.preventDefault();
    window.removeEventListener('touchend', forget, true);
    window.removeEventListener('touchstart', forget, true);
  };
  // A touch that only begins now is another one.
  window.addEventListener('touchstart', forget, true);
  window.addEventListener('touchend', forget, {
    capture: true,
    passive: false,
  });
}
