/** Phones end an application without a word. */
export const onPageLeave =
  (_listener: () => void): (() => void) =>
  () =>
    undefined;
