/** On a phone a finger belongs to what it touched first. */
export const forgetHeldFinger = (_touched?: EventTarget): void => undefined;
