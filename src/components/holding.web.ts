/**
 * The mouse's second button, or the keyboard's menu key, does at once what
 * holding does. A finger that holds has been answered already.
 */
export const holding = (hold: (() => void) | null | undefined) =>
  hold && {
    'aria-keyshortcuts': 'Shift+F10',
    onContextMenu(event: Event) {
      if (event.defaultPrevented) return;
      event.preventDefault();
      hold();
    },
  };
