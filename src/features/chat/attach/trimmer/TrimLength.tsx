import { useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { useAnimatedReaction, type SharedValue } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';

import { formatBytes, formatDuration } from '../../../../media/formats';
import type { TrimWindow } from './trimWindow';

type Props = {
  edges: SharedValue<TrimWindow>;
  durationMs: number;
  /** Of the whole video; 0 when unknown. */
  byteSize: number;
};

/** How long the video that goes out is, and about how large. */
export function TrimLength({ edges, durationMs, byteSize }: Props) {
  const [keptMs, setKeptMs] = useState(durationMs);
  useAnimatedReaction(
    () => edges.get().end - edges.get().start,
    (now) => scheduleOnRN(setKeptMs, now),
  );
  const bytes = durationMs > 0 ? (byteSize * keptMs) / durationMs : byteSize;
  return (
    <Text style={styles.text}>
      {formatDuration(Math.round(keptMs / 1000) * 1000)}
      {bytes > 0 && ` • ${formatBytes(Math.round(bytes))}`}
    </Text>
  );
}

const styles = StyleSheet.create({
  text: {
    color: '#FFFFFF',
    fontSize: 14,
    fontWeight: '600',
    fontVariant: ['tabular-nums'],
  },
});
