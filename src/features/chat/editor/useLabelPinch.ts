import { useMemo } from 'react';
import { Gesture } from 'react-native-gesture-handler';
import { useSharedValue } from 'react-native-reanimated';

import { useStableCallback } from '../../../components/useStableCallback';
import type { ImageSize } from '../../../platform/imageEditor.types';
import type { Drawing } from './useDrawing';

const SMALLEST = 0.5;

/** Two fingers anywhere on the photo make the chosen words larger or smaller. */
export function useLabelPinch(
  { labels, activeId, largestScale, changeLabel }: Drawing,
  sheet: ImageSize | null,
) {
  /** Ahead of the label itself, which changes when the fingers have left. */
  const pinched = useSharedValue({ id: 0, scale: 1 });

  const enlarge = useStableCallback((by: number) => {
    const label = labels.find(({ id }) => id === activeId);
    if (!label || !sheet) return;
    const { id } = label;
    const scale = Math.max(SMALLEST, label.scale * by);
    pinched.set({ id, scale: Math.min(scale, largestScale(id, sheet)) });
  });
  const keep = useStableCallback(() => {
    const { id, scale } = pinched.get();
    changeLabel(id, { scale });
  });
  const gesture = useMemo(
    () =>
      Gesture.Pinch()
        .runOnJS(true)
        .onUpdate(({ scale }) => enlarge(scale))
        .onEnd(keep),
    [enlarge, keep],
  );
  return { gesture, pinched };
}

export type LabelPinch = ReturnType<typeof useLabelPinch>;
