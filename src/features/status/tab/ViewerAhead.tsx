/** Browsers take long to build a screen; a phone does it when somebody opens it. */
export const ViewerAhead = () => null;
