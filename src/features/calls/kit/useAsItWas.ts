import { useState } from 'react';

/**
 * For screens that close: what they last drew while there was something to draw, so
 * that no name and no button changes on the way out.
 */
export function useAsItWas<Part>(present: Part, isOver: boolean): Part {
  const [shown, setShown] = useState(present);
  if (isOver) return shown;
  if (shown !== present) setShown(present);
  return present;
}
