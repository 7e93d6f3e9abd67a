import { useEffect } from 'react';

import { screenCapture } from '../platform/screenCapture';

let holders = 0;

/** Until the function that it returns is called, and that of every other holder. */
export function holdScreenshotBlock(): () => void {
  holders += 1;
  screenCapture.setPrevented(true);
  return () => {
    holders -= 1;
    if (holders === 0) screenCapture.setPrevented(false);
  };
}

/** While it is active, screenshots and recordings come out black. */
export function useScreenshotBlock(active: boolean): void {
  useEffect(() => (active ? holdScreenshotBlock() : undefined), [active]);
}
