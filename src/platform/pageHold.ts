/** A phone goes on for a while with what it has begun, whatever is closed. */
export const holdPage = (): (() => void) => () => undefined;

export const untilPageStays = (): Promise<void> => Promise.resolve();
