import { useEffect, useState, type ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import Animated, {
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
} from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { scheduleOnRN } from 'react-native-worklets';

import { useTheme } from '../theme/ThemeProvider';
import { layout, radius, spacing } from '../theme/tokens';
import { Overlay } from './Overlay';
import { SheetHandle } from './SheetHandle';
import type { InTurn } from './useWindowsInTurn';

type Props = InTurn & {
  visible: boolean;
  /** What a screen reader calls it when it opens. */
  label: string | undefined;
  /** Back button, a tap beside the sheet, or the sheet pulled down. */
  onClose: () => void;
  /** What the back button does instead, where it leads back within the sheet. */
  onBack?: () => void;
  /** Says of what it closes, for screen readers. */
  closeLabel?: string;
  /** Nothing closes it while something is under way. */
  held?: boolean;
  /** Stays in place while the rest scrolls; the sheet can be pulled by it. */
  header?: ReactNode;
  /** Off for a long list, which scrolls by itself. */
  scrollable?: boolean;
  onScroll?: () => void;
  children: ReactNode;
};

/** Pulled or thrown down this far, in points or points a second, it closes. */
const FAR = 90;
const FAST = 700;

/**
 * Rises from the bottom over any screen. Until then it costs nothing: an open chat
 * holds a dozen, and most are never opened.
 */
export function Sheet(props: Props) {
  const [wasVisible, setWasVisible] = useState(props.visible);
  if (props.visible && !wasVisible) setWasVisible(true);
  return wasVisible || props.onGone ? <OpenedSheet {...props} /> : null;
}

function OpenedSheet({
  visible,
  label,
  onClose,
  onBack,
  closeLabel,
  held = false,
  dims,
  lingers,
  onGone,
  ...content
}: Props) {
  const close = () => {
    if (!held) onClose();
  };
  const pulled = useSharedValue(0);
  useEffect(() => {
    if (visible) pulled.set(0);
  }, [visible, pulled]);
  return (
    <Overlay
      visible={visible}
      label={label}
      onDismiss={close}
      onBack={onBack}
      dismissLabel={closeLabel}
      from="bottom"
      dims={dims}
      lingers={lingers}
      onGone={onGone}
    >
      <Surface {...content} held={held} pulled={pulled} onClose={onClose} />
    </Overlay>
  );
}

type SurfaceProps = Omit<
  Props,
  'visible' | 'label' | 'onBack' | 'closeLabel' | keyof InTurn
> & {
  /** How far a finger has pulled it down. */
  pulled: SharedValue<number>;
};

function Surface({
  pulled,
  held,
  onClose,
  header,
  scrollable = true,
  onScroll,
  children,
}: SurfaceProps) {
  const theme = useTheme();
  const insets = useSafeAreaInsets();
  const room = { paddingBottom: insets.bottom + spacing.md };
  const pull = Gesture.Pan()
    .enabled(!held)
    .onUpdate(({ translationY }) => {
      pulled.set(Math.max(0, translationY));
    })
    .onEnd(({ translationY, velocityY }) => {
      if (translationY > FAR || velocityY > FAST) scheduleOnRN(onClose);
      else pulled.set(withSpring(0, { stiffness: 600, damping: 50 }));
    });
  const moved = useAnimatedStyle(() => ({
    transform: [{ translateY: pulled.get() }],
  }));

  return (
    <Animated.View
      style={[
        styles.sheet,
        {
          marginTop: insets.top + spacing.xl,
          backgroundColor: theme.surface,
        },
        moved,
      ]}
    >
      <GestureDetector gesture={pull}>
        <View style={styles.header}>
          <SheetHandle />
          {header}
        </View>
      </GestureDetector>
      {scrollable ? (
        <ScrollView
          bounces={false}
          overScrollMode="never"
          keyboardShouldPersistTaps="handled"
          showsVerticalScrollIndicator={false}
          onScroll={onScroll}
          scrollEventThrottle={32}
          style={styles.content}
          // In here: it would cut off the shadow of a last button.
          contentContainerStyle={room}
        >
          {children}
        </ScrollView>
      ) : (
        <View style={[styles.content, room]}>{children}</View>
      )}
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  sheet: {
    flexShrink: 1,
    width: '100%',
    maxWidth: layout.sheetMaxWidth,
    alignSelf: 'center',
    borderTopStartRadius: radius.sheet,
    borderTopEndRadius: radius.sheet,
  },
  header: { paddingTop: 10, paddingBottom: spacing.sm, gap: spacing.md },
  content: { flexGrow: 0, flexShrink: 1 },
});
