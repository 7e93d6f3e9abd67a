import { useMemo, useRef, useState } from 'react';
import { Gesture } from 'react-native-gesture-handler';

import { useStableCallback } from '../../../components/useStableCallback';
import { haptics } from '../../../platform/haptics';
import type { ImageSize } from '../../../platform/imageEditor.types';
import { MAX_OVERLAYS } from '../parseOverlays';
import type { StatusOverlay } from '../status';
import { handleAt, handleOf } from './handles';

type Place = { x: number; y: number };

/** Less is a tap. */
const DRAG = 8;
const FIRST_PLACE = { x: 0.5, y: 0.45, rotation: 0 };

const part = (value: number): number => Math.min(1, Math.max(0, value));

/** Of the photo, in what the finger moves over. */
export type Area = ImageSize & Place;

export function useOverlays(area: Area, isResting: boolean) {
  const [overlays, setOverlays] = useState<StatusOverlay[]>([]);
  /** The last one that a finger came onto. */
  const [touched, setTouched] = useState<number | null>(null);
  const [drawn, setDrawn] = useState<Record<number, ImageSize>>({});
  const handles = overlays.map((overlay, at) =>
    handleOf(overlay, drawn[at] ?? null, area),
  );

  function move(at: number, to: Place): void {
    const place = { x: part(to.x), y: part(to.y) };
    setOverlays((before) =>
      before.map((one, other) => (other === at ? { ...one, ...place } : one)),
    );
  }

  const held = useRef<{ at: number; start: Place; finger: Place }>(undefined);
  const hold = useStableCallback((finger: Place) => {
    const onArea = { x: finger.x - area.x, y: finger.y - area.y };
    const at = handleAt(onArea, handles);
    const start = overlays[at];
    held.current = start && !isResting ? { at, start, finger } : undefined;
  });
  const drag = useStableCallback((finger: Place) => {
    if (!held.current) return;
    const { at, start, finger: first } = held.current;
    setTouched(at);
    move(at, {
      x: start.x + (finger.x - first.x) / area.width,
      y: start.y + (finger.y - first.y) / area.height,
    });
  });
  const dragging = useMemo(
    () =>
      // One for all of them: it also finds those that lie below the tools.
      Gesture.Pan()
        .runOnJS(true)
        .maxPointers(1)
        .minDistance(DRAG)
        .onBegin(hold)
        .onStart(drag)
        .onUpdate(drag),
    [hold, drag],
  );

  return {
    overlays,
    handles,
    touched,
    setTouched,
    dragging,
    isFull: overlays.length >= MAX_OVERLAYS,
    add(overlay: Pick<StatusOverlay, 'type' | 'value' | 'size' | 'color'>) {
      haptics.selection();
      setOverlays((before) => [...before, { ...overlay, ...FIRST_PLACE }]);
    },
    nudge(at: number, by: Place): void {
      const { x, y } = overlays[at] ?? FIRST_PLACE;
      move(at, { x: x + by.x, y: y + by.y });
    },
    remove(at: number): void {
      haptics.impact();
      setOverlays((before) => before.filter((_, other) => other !== at));
      setTouched(null);
    },
    clear(): void {
      setOverlays([]);
      setTouched(null);
    },
    noteDrawn: useStableCallback((at: number, { width, height }: ImageSize) =>
      setDrawn((before) => ({ ...before, [at]: { width, height } })),
    ),
  };
}

export type Overlays = ReturnType<typeof useOverlays>;
