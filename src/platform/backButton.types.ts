/**
 * Takes the system's back button until the returned function is called. The one
 * that asked last gets it, and nobody else. A window that lies over the page
 * asks by `onBackOverWindow`: its Escape key is seen to already.
 */
export type OnBackButton = (handle: () => void) => () => void;
