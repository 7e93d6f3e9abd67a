/**
 * No browser does that. Screens may go there all the same, on the way back to an address
 * from before the page was loaded anew; but then that says what the person wants to see.
 */
export const useScreensTakenDown = (_note: () => void): void => undefined;
