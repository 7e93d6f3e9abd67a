/**
 * Takes the system's back button until the returned function is called. The one
 * that asked last gets it, and nobody else.
 */
export type OnBackButton = (handle: () => void) => () => void;
