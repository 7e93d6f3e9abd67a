/** What a failure says of itself, for the person; `otherwise` where it is silent. */
export const reasonOf = (error: unknown, otherwise = ''): string =>
  (error instanceof Error && error.message) || otherwise;
