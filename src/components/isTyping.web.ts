/** A browser doesn't tell of a keyboard. */
export const isTyping = (): boolean =>
  document.activeElement?.matches('input, textarea') ?? false;
