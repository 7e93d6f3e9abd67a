import { useEffect } from 'react';

import { useScreenshotBlock } from '../../components/useScreenshotBlock';
import { useScreenshotStore } from '../../store/screenshotStore';
import { hideWhileAway } from './hideWhileAway';

/** Blocks pictures of every screen as far as the phone's owner wants that. */
export function ScreenshotGuard() {
  const { blockAll, load } = useScreenshotStore();
  useEffect(() => void load(), [load]);
  useScreenshotBlock(blockAll);
  useEffect(hideWhileAway, []);
  return null;
}
