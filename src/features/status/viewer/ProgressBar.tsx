import { memo, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated from 'react-native-reanimated';

import { useStableCallback } from '../../../components/useStableCallback';
import { layoutDirection } from '../../../platform/layoutDirection';

type Running = {
  /** 0: something else tells when it is over. */
  durationMs: number;
  paused: boolean;
  onOver: () => void;
};

type Props = Running & { state: 'done' | 'active' | 'pending' };

/** One for each status. That of the current one measures its time. */
export const ProgressBar = memo(function ProgressBar({
  state,
  ...running
}: Props) {
  // Whoever goes back finds it full, and has the whole time again.
  const [wasDone, setWasDone] = useState(state === 'done');
  if (state !== 'active' && wasDone !== (state === 'done'))
    setWasDone(state === 'done');
  return (
    <View style={styles.track}>
      {wasDone && <View style={styles.fill} />}
      {state === 'active' && <Filling key={running.durationMs} {...running} />}
    </View>
  );
});

const fillingFrom = (translateX: '-100%' | '100%') =>
  ({
    from: { transform: [{ translateX }] },
    to: { transform: [{ translateX: '0%' }] },
  }) as const;
const fromLeft = fillingFrom('-100%');
const fromRight = fillingFrom('100%');

function Filling({ durationMs, paused, onOver }: Running) {
  const [spentMs, setSpentMs] = useState(0);
  const end = useStableCallback(onOver);
  useEffect(() => {
    if (paused || durationMs === 0) return;
    const since = performance.now();
    const timer = setTimeout(end, durationMs - spentMs);
    return () => {
      clearTimeout(timer);
      setSpentMs(spentMs + performance.now() - since);
    };
  }, [paused, durationMs, spentMs, end]);

  if (durationMs === 0) return <View style={[styles.fill, styles.half]} />;
  if (paused && spentMs === 0) return null;
  return (
    <Animated.View
      // A screen that was covered would begin its animations anew.
      key={spentMs}
      style={[
        styles.fill,
        {
          animationName: layoutDirection.isRtl() ? fromRight : fromLeft,
          animationDuration: durationMs,
          animationDelay: -spentMs,
          animationTimingFunction: 'linear',
          animationFillMode: 'both',
          animationPlayState: paused ? 'paused' : 'running',
        },
      ]}
    />
  );
}

const styles = StyleSheet.create({
  track: {
    flex: 1,
    height: 3,
    borderRadius: 2,
    overflow: 'hidden',
    backgroundColor: 'rgba(255,255,255,0.35)',
  },
  fill: {
    position: 'absolute',
    start: 0,
    width: '100%',
    height: '100%',
    borderRadius: 2,
    backgroundColor: '#FFFFFF',
  },
  half: { width: '50%' },
});
