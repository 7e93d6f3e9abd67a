/**
 * The application's files allow one window at a time. Resolves once this is the
 * one; `onWaiting` is called when another has to be closed first.
 */
export type BecomeOnlyWindow = (onWaiting: () => void) => Promise<void>;
