import { useMemo, useState } from 'react';
import { type LayoutChangeEvent, useWindowDimensions } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import type { ImageSize } from '../../../platform/imageEditor.types';

const TOP_HEIGHT = 72;
const DOCK_HEIGHT = 76;

export type Room = ImageSize & {
  /** What bars and buttons cover. */
  above: number;
  below: number;
};

/** How large a status is drawn; the window's size until that is measured. */
export function useRoom() {
  const insets = useSafeAreaInsets();
  const window = useWindowDimensions();
  const [measured, setMeasured] = useState<ImageSize | null>(null);
  const { width, height } = measured ?? window;
  const above = insets.top + TOP_HEIGHT;
  const below = insets.bottom + DOCK_HEIGHT;
  return {
    room: useMemo<Room>(
      () => ({ width, height, above, below }),
      [width, height, above, below],
    ),
    measure({ nativeEvent: { layout } }: LayoutChangeEvent) {
      if (layout.width !== width || layout.height !== height)
        setMeasured({ width: layout.width, height: layout.height });
    },
  };
}
