/** The browser keeps and clears its own. */
export const pictureCache = { clearAsync: async (): Promise<void> => {} };
