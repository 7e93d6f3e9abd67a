import type { ReactNode, Ref } from 'react';
import {
  type GestureResponderEvent,
  ScrollView,
  type StyleProp,
  StyleSheet,
  type ViewStyle,
} from 'react-native';

import { spacing } from '../theme/tokens';

type Props = {
  ref?: Ref<ScrollView>;
  children: ReactNode;
  style?: StyleProp<ViewStyle>;
};

/** In a browser the tabs around the row would follow the finger that moves it. */
function keepTabs(event: GestureResponderEvent): void {
  const { scrollWidth, clientWidth } = event.currentTarget;
  if (scrollWidth > clientWidth) event.stopPropagation();
}

/** Chips beside each other, which scroll where they don't all fit. */
export const ChipRow = ({ ref, children, style }: Props) => (
  <ScrollView
    ref={ref}
    horizontal
    showsHorizontalScrollIndicator={false}
    keyboardShouldPersistTaps="handled"
    onTouchMove={keepTabs}
    style={styles.row}
    contentContainerStyle={[styles.chips, style]}
  >
    {children}
  </ScrollView>
);

const styles = StyleSheet.create({
  row: { flexGrow: 0, flexShrink: 0 },
  chips: { gap: spacing.sm },
});
