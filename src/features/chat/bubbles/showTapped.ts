/** Whether a photo can be seen before its screen is built. */
export const isSeenFirst = false;

/** Opens the screen of a photo; on a phone the navigation fades both in together. */
export const showTapped = (address: string | null, openScreen: () => void) =>
  openScreen();
