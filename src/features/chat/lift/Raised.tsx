import type { ReactNode } from 'react';
import { StyleSheet, View, type ViewProps } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import { useStore } from 'zustand';

import { clipped } from '../../../components/clipped';
import { following } from './slide';
import { useLift } from './useChatLift';

/** Stands higher while the keyboard or a panel is below the field. */
export function Raised({ style, ...props }: ViewProps) {
  const { raised, slide } = useLift();
  const up = useAnimatedStyle(() => ({
    transform: [{ translateY: -raised.get() }],
    ...following(slide.ms.get()),
  }));
  return <Animated.View {...props} style={[style, up]} />;
}

/** Around the messages: what is raised beyond its top is out of sight. */
export function RaisedMessages({ children }: { children: ReactNode }) {
  return (
    <View style={[styles.fill, clipped]}>
      <Raised style={styles.fill}>{children}</Raised>
    </View>
  );
}

/** The part of it that can be seen, for a list that is scrolled to its ends. */
export function SeenRoom({ children }: { children: ReactNode }) {
  const hidden = useStore(useLift().state, (state) => state.hidden);
  return <View style={[styles.fill, { paddingTop: hidden }]}>{children}</View>;
}

/** Keeps what it holds in the middle of what can be seen. */
export function SeenMiddle({ children }: { children: ReactNode }) {
  const { raised, slide } = useLift();
  const down = useAnimatedStyle(() => ({
    transform: [{ translateY: raised.get() / 2 }],
    ...following(slide.ms.get()),
  }));
  return <Animated.View style={[styles.fill, down]}>{children}</Animated.View>;
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
