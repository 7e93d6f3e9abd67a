import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated from 'react-native-reanimated';

import { useReducedMotion } from '../../../components/useReducedMotion';

const BARS = [
  0.25, 0.4, 0.55, 0.35, 0.7, 0.9, 0.6, 1, 0.75, 0.5, 0.85, 0.45, 0.65, 0.3,
  0.5, 0.35, 0.2,
];
const WIDTH = 3;
const STEP = WIDTH + 4;
/** This many at either end are fainter. */
const FAINT = 3;

const low = { transform: [{ scaleY: 0.55 }] };
const high = { transform: [{ scaleY: 1 }] };
const atRest = { transform: [{ scaleY: 0.775 }] };

const SWAY_MS = 700;
// Browsers tell the page of every round that ends, which keeps it busier than all
// else in a call. So a round is long: an even number of times to and fro.
const SWAYS = 40;

const swaying = (from: typeof low, to: typeof low) =>
  ({
    animationDuration: SWAYS * SWAY_MS,
    animationTimingFunction: 'ease-in-out',
    animationIterationCount: 'infinite',
    animationName: Object.fromEntries(
      Array.from({ length: SWAYS + 1 }, (_, count) => [
        `${(100 * count) / SWAYS}%`,
        count % 2 === 0 ? from : to,
      ]),
    ),
  }) as const;

// Every second bar moves with the others of its kind, as one picture.
const halves = [swaying(low, high), swaying(high, low)];

type Props = { active: boolean; color: string; height?: number };

export const CallWaveform = memo(function CallWaveform({
  active,
  color,
  height = 34,
}: Props) {
  const reducedMotion = useReducedMotion();
  return (
    <View aria-hidden style={[styles.bars, { height }]}>
      {halves.map((moving, half) => (
        <Animated.View
          key={half}
          style={[
            StyleSheet.absoluteFill,
            atRest,
            active && !reducedMotion && moving,
          ]}
        >
          {BARS.map(
            (part, index) =>
              index % 2 === half && (
                <View
                  key={index}
                  style={[
                    styles.bar,
                    {
                      start: index * STEP,
                      top: ((1 - part) * height) / 2,
                      height: part * height,
                      backgroundColor: color,
                    },
                    (index < FAINT || index >= BARS.length - FAINT) &&
                      styles.faint,
                  ]}
                />
              ),
          )}
        </Animated.View>
      ))}
    </View>
  );
});

const styles = StyleSheet.create({
  bars: { width: BARS.length * STEP - (STEP - WIDTH) },
  bar: { position: 'absolute', width: WIDTH, borderRadius: 2 },
  faint: { opacity: 0.45 },
});
