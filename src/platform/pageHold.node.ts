/** Tests have no page that could be closed. */
export const holdPage = (): (() => void) => () => undefined;

export const untilPageStays = (): Promise<void> => Promise.resolve();
