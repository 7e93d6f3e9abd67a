/** On a phone nothing scrolls when a window closes. */
export const useQuietReturn = (_isOpen: boolean): void => undefined;
