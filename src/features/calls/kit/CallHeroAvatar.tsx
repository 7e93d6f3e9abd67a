import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated from 'react-native-reanimated';

import { Avatar } from '../../../components/Avatar';
import { useReducedMotion } from '../../../components/useReducedMotion';
import { palette } from '../../../theme/tokens';

const pulse = {
  animationDuration: 1_800,
  animationTimingFunction: 'ease-out',
  animationIterationCount: 'infinite',
} as const;

const ringStyles = {
  near: { opacity: 0.9, transform: [{ scale: 0.78 }] },
  far: { opacity: 0.5, transform: [{ scale: 0.9 }] },
};

/** Drawn by the system alone, while the script does nothing. */
const pulses = {
  near: {
    ...pulse,
    animationName: {
      from: ringStyles.near,
      to: { opacity: 0, transform: [{ scale: 1.08 }] },
    },
  },
  far: {
    ...pulse,
    animationName: {
      from: ringStyles.far,
      to: { opacity: 0, transform: [{ scale: 1.2 }] },
    },
  },
};

type Props = {
  name: string;
  url?: string | null;
  size?: number;
  /** Waves go out from it: the other phone rings, or this one does. */
  pulsing: boolean;
  onDark?: boolean;
};

export const CallHeroAvatar = memo(function CallHeroAvatar({
  name,
  url,
  size = 124,
  pulsing,
  onDark = false,
}: Props) {
  const reducedMotion = useReducedMotion();
  const side = size + 56;
  const disc = size + 10;
  const color = onDark ? '255,255,255' : '58,54,219';
  return (
    <View style={[styles.square, { width: side, height: side }]}>
      {(['near', 'far'] as const).map((ring) => (
        <Animated.View
          key={ring}
          style={[
            styles.ring,
            { borderRadius: side / 2, borderColor: `rgba(${color},0.5)` },
            ringStyles[ring],
            pulsing && !reducedMotion && pulses[ring],
          ]}
        />
      ))}
      <View
        style={[
          styles.disc,
          {
            width: disc,
            height: disc,
            borderRadius: disc / 2,
            backgroundColor: onDark
              ? 'rgba(255,255,255,0.22)'
              : palette.neutral0,
          },
        ]}
      >
        <Avatar name={name} url={url} size={size} />
      </View>
    </View>
  );
});

const styles = StyleSheet.create({
  square: { alignItems: 'center', justifyContent: 'center' },
  ring: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    start: 0,
    end: 0,
    borderWidth: 2,
  },
  disc: { alignItems: 'center', justifyContent: 'center' },
});
