import { useState, type ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import Animated, {
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  type SharedValue,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';

import { Icon } from '../../../components/Icon';
import { haptics } from '../../../platform/haptics';
import { layoutDirection } from '../../../platform/layoutDirection';
import { useTheme } from '../../../theme/ThemeProvider';

/** Until then a finger may still want to scroll or to press. */
const START = 12;
const SCROLLS = 14;
/** Let go beyond this, it is a reply. */
const REPLIES = 56;
const FURTHEST = 80;
const NEVER = 1_000;
const BACK = { stiffness: 411, damping: 28, mass: 1 };

type Props = {
  isOwnMessage: boolean;
  onReply: () => void;
  children: ReactNode;
};

/** Answers a message that is drawn away from its side of the chat. */
export function SwipeToReply({ isOwnMessage, onReply, children }: Props) {
  const towards = isOwnMessage === layoutDirection.isRtl() ? 1 : -1;
  const shift = useSharedValue(0);
  const [wasSwiped, setWasSwiped] = useState(false);

  const swipe = Gesture.Pan()
    .activeOffsetX(towards > 0 ? [-NEVER, START] : [-START, NEVER])
    .failOffsetY([-SCROLLS, SCROLLS])
    .onStart(() => {
      scheduleOnRN(setWasSwiped, true);
    })
    .onUpdate(({ translationX }) => {
      const before = shift.get() * towards;
      const distance = Math.min(FURTHEST, Math.max(0, translationX * towards));
      if (distance > REPLIES && before <= REPLIES)
        scheduleOnRN(haptics.impact, 'light');
      shift.set(distance * towards);
    })
    .onEnd((_, isFinished) => {
      if (isFinished && shift.get() * towards > REPLIES) scheduleOnRN(onReply);
    })
    .onFinalize(() => {
      shift.set(withSpring(0, BACK));
    });
  const moved = useAnimatedStyle(() => ({
    transform: [{ translateX: shift.get() }],
  }));

  return (
    <GestureDetector gesture={swipe} touchAction="pan-y">
      <Animated.View style={moved}>
        {wasSwiped && <ReplySign isOwnMessage={isOwnMessage} shift={shift} />}
        {children}
      </Animated.View>
    </GestureDetector>
  );
}

type SignProps = { isOwnMessage: boolean; shift: SharedValue<number> };

/** Stays where it is while the message is drawn away from it. */
function ReplySign({ isOwnMessage, shift }: SignProps) {
  const theme = useTheme();
  const shown = useAnimatedStyle(() => ({
    opacity: Math.min(1, Math.abs(shift.get()) / REPLIES),
    transform: [{ translateX: -shift.get() }],
  }));
  return (
    <Animated.View
      aria-hidden
      style={[styles.sign, isOwnMessage ? styles.atEnd : styles.atStart, shown]}
    >
      <Icon name="arrow-undo" size={20} color={theme.textSecondary} />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  sign: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  atStart: { start: 14 },
  atEnd: { end: 14 },
});
