import { useEffect } from 'react';

import { screenCapture } from '../platform/screenCapture';

let holders = 0;

/** While it is active, screenshots and recordings come out black. */
export function useScreenshotBlock(active: boolean): void {
  useEffect(() => {
    if (!active) return;
    holders += 1;
    screenCapture.preventAsync().catch(() => undefined);
    return () => {
      holders -= 1;
      if (holders === 0) screenCapture.allowAsync().catch(() => undefined);
    };
  }, [active]);
}
