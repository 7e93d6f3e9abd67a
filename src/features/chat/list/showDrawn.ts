/** Shows a chat that waits drawn, then opens it; on a phone the navigation does both. */
export const showDrawn = (_id: string, open: () => void) => open();
