/** For what fingers press in a way of its own: screen readers only press. */
export const pressedByReader = (press: () => void) => ({
  accessibilityActions: [{ name: 'activate' }],
  onAccessibilityAction: press,
  // In browsers, where a finger or a mouse counts its clicks.
  onClick: ({ detail }: { detail: number }) => {
    if (detail === 0) press();
  },
});
