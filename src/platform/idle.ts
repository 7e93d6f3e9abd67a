/**
 * For what the screen that is being drawn doesn't need. On phones the same thread
 * doesn't also draw it.
 */
export const whenIdle = (): Promise<void> => Promise.resolve();
