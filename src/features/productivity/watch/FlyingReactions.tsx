import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import Animated, {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';

import { useReducedMotion } from '../../../components/useReducedMotion';
import type { WatchReaction } from './watchChannel';

export type Flying = WatchReaction & {
  key: number;
  /** From the left, as a part of the width. */
  place: number;
};

const FLIGHT_MS = 2_200;
const OPAQUE_PART = 0.8;
const BOTTOM = 12;

type Props = {
  reactions: Flying[];
  /** How far they go up. */
  rise: number;
  onEnd: (key: number) => void;
};

/** What people throw at the picture. Touches go through. */
export const FlyingReactions = ({ reactions, rise, onEnd }: Props) => (
  <View aria-hidden style={styles.sky}>
    {reactions.map((one) => (
      <Reaction key={one.key} flying={one} rise={rise} onEnd={onEnd} />
    ))}
  </View>
);

type ReactionProps = Pick<Props, 'rise' | 'onEnd'> & { flying: Flying };

function Reaction({ flying, rise, onEnd }: ReactionProps) {
  const { key, place, emoji, name } = flying;
  const stays = useReducedMotion();
  const part = useSharedValue(0);
  useEffect(() => {
    const flight = { duration: FLIGHT_MS, easing: Easing.out(Easing.quad) };
    part.set(
      withTiming(1, flight, (isOver) => {
        if (isOver) scheduleOnRN(onEnd, key);
      }),
    );
  }, [part, key, onEnd]);
  const moved = useAnimatedStyle(() => {
    // It slows down on its way: the time itself says how much of it is over.
    const time = 1 - Math.sqrt(1 - part.get());
    return {
      opacity: Math.min(1, (1 - time) / (1 - OPAQUE_PART)),
      transform: [{ translateY: stays ? -rise / 2 : -rise * part.get() }],
    };
  });
  return (
    <Animated.View
      style={[styles.reaction, { left: `${100 * place}%` }, moved]}
    >
      <Text style={styles.emoji}>{emoji}</Text>
      <Text numberOfLines={1} style={styles.name}>
        {name}
      </Text>
    </Animated.View>
  );
}

const WIDTH = 110;

const styles = StyleSheet.create({
  sky: {
    ...StyleSheet.absoluteFill,
    overflow: 'hidden',
    pointerEvents: 'none',
    // Places are counted from the left in every language.
    direction: 'ltr',
  },
  reaction: {
    position: 'absolute',
    bottom: BOTTOM,
    width: WIDTH,
    marginLeft: -WIDTH / 2,
    alignItems: 'center',
  },
  emoji: { fontSize: 34, lineHeight: 42 },
  name: {
    color: '#FFFFFF',
    fontSize: 11,
    fontWeight: '700',
    textShadowColor: 'rgba(0,0,0,0.8)',
    textShadowOffset: { width: 0, height: 1 },
    textShadowRadius: 3,
  },
});
