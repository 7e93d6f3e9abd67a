import { createContext, use, useState, type ReactNode } from 'react';
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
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
import { type Swipe, SwipedView } from './SwipedView';

/** Until then a finger may still want to scroll or to press. */
const START = 12;
const SCROLLS = 14;
/** Let go beyond this, it is a reply. */
const REPLIES = 56;
const FURTHEST = 80;
const BACK = { stiffness: 411, damping: 28, mass: 1 };

type Row = {
  /** 1 to the right, -1 to the left. */
  towards: number;
  onReply: () => void;
  setIsSwiped: (isSwiped: boolean) => void;
};

type Touch = Swipe & {
  /** The finger may draw this one away. */
  touch: (row: Row) => void;
};

const SwipeContext = createContext<Touch | null>(null);

/**
 * Around a list: answers the message in it that is drawn away from its side of the
 * chat. One gesture for all of them, as rows must be cheap to draw.
 */
export function SwipeToReply({ children }: { children: ReactNode }) {
  const shift = useSharedValue(0);
  const towards = useSharedValue(0);
  const startX = useSharedValue(0);
  const moved = useAnimatedStyle(() => ({
    transform: [{ translateX: shift.get() }],
  }));
  const [swipe] = useState(() => {
    let touched: Row | null = null;
    let swiped: Row | null = null;
    return {
      shift,
      moved,
      touch(row: Row) {
        touched = row;
        towards.set(row.towards);
      },
      begin() {
        swiped?.setIsSwiped(false);
        swiped = touched;
        swiped?.setIsSwiped(true);
      },
      reply: () => swiped?.onReply(),
    };
  });

  // Only these two may go to the thread that draws.
  const { begin, reply } = swipe;

  const pan = Gesture.Pan()
    .manualActivation(true)
    .failOffsetY([-SCROLLS, SCROLLS])
    .onTouchesDown(({ allTouches: [finger] }) => {
      startX.set(finger?.absoluteX ?? 0);
    })
    .onTouchesMove(({ allTouches: [finger] }, gesture) => {
      const way = (finger?.absoluteX ?? 0) - startX.get();
      if (way * towards.get() > START) gesture.activate();
    })
    .onStart(() => {
      shift.set(0);
      scheduleOnRN(begin);
    })
    .onUpdate(({ translationX }) => {
      const side = towards.get();
      const before = shift.get() * side;
      const distance = Math.min(FURTHEST, Math.max(0, translationX * side));
      if (distance > REPLIES && before <= REPLIES)
        scheduleOnRN(haptics.impact, 'light');
      shift.set(distance * side);
    })
    .onEnd((_, isFinished) => {
      if (isFinished && shift.get() * towards.get() > REPLIES)
        scheduleOnRN(reply);
      shift.set(withSpring(0, BACK));
    })
    .onFinalize(() => {
      towards.set(0);
    });

  return (
    <SwipeContext value={swipe}>
      <GestureDetector gesture={pan} touchAction="pan-y">
        {children}
      </GestureDetector>
    </SwipeContext>
  );
}

type Props = {
  isOwnMessage: boolean;
  /** Without it the message stays where it is. */
  onReply: (() => void) | undefined;
  style: StyleProp<ViewStyle>;
  children: ReactNode;
};

/** A message that can be drawn away. */
export function Swipeable({ isOwnMessage, onReply, style, children }: Props) {
  const swipe = use(SwipeContext);
  const [isSwiped, setIsSwiped] = useState(false);
  return (
    <SwipedView
      onTouched={() => {
        const towards = isOwnMessage === layoutDirection.isRtl() ? 1 : -1;
        if (onReply) swipe?.touch({ towards, onReply, setIsSwiped });
      }}
      style={style}
      swipe={isSwiped ? swipe : null}
    >
      {isSwiped && swipe && (
        <ReplySign isOwnMessage={isOwnMessage} shift={swipe.shift} />
      )}
      {children}
    </SwipedView>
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
