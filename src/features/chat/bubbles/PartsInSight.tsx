import { memo, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { useWindowDimensions, View } from 'react-native';

import { useStableCallback } from '../../../components/useStableCallback';
import { onMessagesMoved } from './messagesMoved';

/** Drawn or left out together. */
const STRETCH = 50;
/** So many screens are drawn ahead on either side. */
const AHEAD = 2;

type Props = {
  count: number;
  /** How high one of them is, about. */
  guessHeight: (place: number) => number;
  draw: (place: number) => ReactNode;
};

/** A message's parts, of which there may be tens of thousands, below each other. */
export function PartsInSight(props: Props) {
  const { width } = useWindowDimensions();
  // Lines break elsewhere then, and nothing that was measured holds.
  return <Parts key={width} {...props} />;
}

const NOTHING = { first: 0, end: 0, above: 0, below: 0, width: 0 };

/** Adds how high the stretches are that have never been drawn. */
function guessHeights(
  heights: number[],
  { count, guessHeight }: Omit<Props, 'draw'>,
): void {
  for (let place = heights.length * STRETCH; place < count; place += 1) {
    const stretch = Math.floor(place / STRETCH);
    heights[stretch] = (heights[stretch] ?? 0) + guessHeight(place);
  }
}

function Parts({ count, guessHeight, draw }: Props) {
  const { height: screen } = useWindowDimensions();
  const box = useRef<View>(null);
  const [guessed] = useState(() => {
    const all: number[] = [];
    guessHeights(all, { count, guessHeight });
    return all;
  });
  const heights = useRef(guessed);
  const [sight, setSight] = useState(() => ({
    ...NOTHING,
    below: guessed.reduce((sum, height) => sum + height, 0),
  }));

  const look = useStableCallback(() => {
    const room = box.current?.getBoundingClientRect();
    if (!room) return;
    const now = { ...NOTHING, width: room.width };
    let { top } = room;
    guessHeights(heights.current, { count, guessHeight });
    heights.current.forEach((height, stretch) => {
      if (top + height < -AHEAD * screen) {
        now.first = stretch + 1;
        now.above += height;
      } else if (top > (1 + AHEAD) * screen) now.below += height;
      else now.end = stretch + 1;
      top += height;
    });
    if (now.first !== sight.first || now.end !== sight.end) setSight(now);
  });
  useLayoutEffect(() => {
    look();
    return onMessagesMoved(look);
  }, [look, count]);

  const noteHeight = useStableCallback((stretch: number, height: number) => {
    heights.current[stretch] = height;
  });
  const drawn = Array.from(
    { length: Math.max(0, sight.end - sight.first) },
    (_, place) => sight.first + place,
  );
  return (
    // As wide as it was, whichever is the longest line in sight.
    <View ref={box} onLayout={look} style={{ minWidth: sight.width }}>
      <View style={{ height: sight.above }} />
      {drawn.map((stretch) => (
        <Stretch
          key={stretch}
          stretch={stretch}
          count={Math.min(STRETCH, count - stretch * STRETCH)}
          draw={draw}
          onHeight={noteHeight}
        />
      ))}
      <View style={{ height: sight.below }} />
    </View>
  );
}

type StretchProps = Pick<Props, 'count' | 'draw'> & {
  stretch: number;
  onHeight: (stretch: number, height: number) => void;
};

const Stretch = memo(function Stretch({
  stretch,
  count,
  draw,
  onHeight,
}: StretchProps) {
  return (
    <View
      onLayout={({ nativeEvent }) =>
        onHeight(stretch, nativeEvent.layout.height)
      }
    >
      {Array.from({ length: count }, (_, place) =>
        draw(stretch * STRETCH + place),
      )}
    </View>
  );
});
