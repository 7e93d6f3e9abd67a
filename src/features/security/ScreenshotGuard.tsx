import { useEffect } from 'react';

import { useScreenshotBlock } from '../../components/useScreenshotBlock';
import { useScreenshotStore } from '../../store/screenshotStore';

/** Blocks screenshots everywhere while the phone's owner wants that. */
export function ScreenshotGuard() {
  const { blockAll, load } = useScreenshotStore();
  useEffect(() => void load(), [load]);
  useScreenshotBlock(blockAll);
  return null;
}
