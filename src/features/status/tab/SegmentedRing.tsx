import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Path } from 'react-native-svg';

import { Avatar } from '../../../components/Avatar';
import { RING_WIDTH, ringArcs } from './ringArcs';

type Props = {
  name: string;
  url: string | null | undefined;
  /** One arc each. */
  count: number;
  unseen: number;
  color: string;
  seenColor: string;
  size?: number;
};

const ROOM = 10;

/** A face within a ring that tells how much there is to see, and how much is new. */
export const SegmentedRing = memo(function SegmentedRing({
  name,
  url,
  count,
  unseen,
  color,
  seenColor,
  size = 58,
}: Props) {
  const arcs = ringArcs({ size, count, unseen });
  const line = {
    fill: 'none',
    strokeWidth: RING_WIDTH,
    strokeLinecap: 'round',
  } as const;
  return (
    <View style={[styles.ring, { width: size, height: size }]}>
      <Svg width={size} height={size} style={StyleSheet.absoluteFill}>
        {arcs.seen !== '' && (
          <Path {...line} d={arcs.seen} stroke={seenColor} />
        )}
        {arcs.unseen !== '' && (
          <Path {...line} d={arcs.unseen} stroke={color} />
        )}
      </Svg>
      <Avatar name={name} url={url} size={size - ROOM} />
    </View>
  );
});

const styles = StyleSheet.create({
  ring: {
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
});
