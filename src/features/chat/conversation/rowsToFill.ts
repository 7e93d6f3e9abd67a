import type { Message } from '../../../database/records';

/** The lowest that a row and each further line of text can be, … */
const ROW_HEIGHT = 41;
const LINE_HEIGHT = 22;
/** … and the narrowest that letters are on average. */
const LETTER_WIDTH = 6;

/**
 * How many of the newest messages surely fill this room. Each more makes the
 * chat open later, one too few leaves a gap at its top.
 */
export function rowsToFill(
  messages: Message[],
  { width, height }: { width: number; height: number },
): number {
  const lettersInLine = width / LETTER_WIDTH;
  let filled = 0;
  let rows = 0;
  for (const { content } of messages) {
    if (filled >= height) break;
    const lines = Math.floor((content?.length ?? 0) / lettersInLine);
    filled += ROW_HEIGHT + lines * LINE_HEIGHT;
    rows += 1;
  }
  return rows;
}

/** How many of any messages surely fill this height. */
export const mostRows = (height: number): number =>
  Math.ceil(height / ROW_HEIGHT);
