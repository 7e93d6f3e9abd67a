/**
 * A finger that still holds when a window opens under it, or goes from under it,
 * would press what lies there as soon as it is lifted. What it touched tells
 * nobody else once it has left the page: then that is `touched`.
 */
export function forgetHeldFinger(touched: EventTarget = window): void {
  const forget = (event: Event) => {
    // One that scrolls presses nothing.
    if (event.type === 'touchend' && event.cancelable) event.preventDefault();
    touched.removeEventListener('touchend', forget, true);
    window.removeEventListener('touchstart', forget, true);
  };
  // A touch that only begins now is another one.
  window.addEventListener('touchstart', forget, true);
  touched.addEventListener('touchend', forget, {
    capture: true,
    passive: false,
  });
}
