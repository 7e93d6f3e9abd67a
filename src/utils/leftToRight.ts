/** Keeps the parts of a number or @username in their order in Arabic, too. */
export const leftToRight = (text: string): string => `\u2066${text}\u2069`;
