/** What somebody is called where there is little room. */
export const firstWord = (name: string): string =>
  name.trim().split(/\s+/)[0] ?? '';
