import { memo, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { useWindowDimensions, View } from 'react-native';

import { useStableCallback } from '../../../components/useStableCallback';
import type { TextPart } from '../../../messages/textDirection';
import { onMessagesMoved } from './messagesMoved';

/** Drawn or left out together. */
const STRETCH = 50;
/** So many screens are drawn ahead on either side. */
const AHEAD = 2;

/** What fits into a line of a small phone, in letters. */
const LINE = 40;

type Props = {
  parts: TextPart[];
  lineHeight: number;
  draw: (part: TextPart, place: number) => ReactNode;
};

/** How many lines a text takes, about. */
const linesOf = ({ text }: TextPart): number =>
  text
    .split('\n')
    .reduce((sum, line) => sum + Math.max(1, Math.ceil(line.length / LINE)), 0);

/** A message's parts, of which there may be tens of thousands, below each other. */
export function PartsInSight(props: Props) {
  const { width } = useWindowDimensions();
  // Lines break elsewhere then, and nothing that was measured holds.
  return <Parts key={`${width} ${props.lineHeight}`} {...props} />;
}

const NOTHING = { first: 0, end: 0, above: 0, below: 0, width: 0 };

/** How high the stretches are before any was drawn. */
function guessHeights({ parts, lineHeight }: Omit<Props, 'draw'>): number[] {
  const heights: number[] = [];
  parts.forEach((part, place) => {
    const stretch = Math.floor(place / STRETCH);
    heights[stretch] = (heights[stretch] ?? 0) + linesOf(part) * lineHeight;
  });
  return heights;
}

function Parts({ parts, lineHeight, draw }: Props) {
  const { height: screen } = useWindowDimensions();
  const box = useRef<View>(null);
  const [guessed] = useState(() => guessHeights({ parts, lineHeight }));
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
  }, [look]);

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
          parts={parts}
          draw={draw}
          onHeight={noteHeight}
        />
      ))}
      <View style={{ height: sight.below }} />
    </View>
  );
}

type StretchProps = Pick<Props, 'parts' | 'draw'> & {
  stretch: number;
  onHeight: (stretch: number, height: number) => void;
};

const Stretch = memo(function Stretch({
  stretch,
  parts,
  draw,
  onHeight,
}: StretchProps) {
  const first = stretch * STRETCH;
  return (
    <View
      onLayout={({ nativeEvent }) =>
        onHeight(stretch, nativeEvent.layout.height)
      }
    >
      {parts
        .slice(first, first + STRETCH)
        .map((part, place) => draw(part, first + place))}
    </View>
  );
});
