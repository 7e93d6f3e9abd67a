import { SqlError } from '../platform/sqlError';

/** Nobody wrote these for people: the database did, or the script's engine. */
const FOR_MAKERS = [
  SqlError,
  TypeError, // Also of a request that found no way.
  RangeError,
  ReferenceError,
  SyntaxError,
];

/** What a failure says of itself, for the person; `otherwise` where it is silent. */
export function reasonOf(error: unknown, otherwise = ''): string {
  if (FOR_MAKERS.some((kind) => error instanceof kind)) return otherwise;
  return (error instanceof Error && error.message) || otherwise;
}
