import type { ReactNode } from 'react';
import {
  ScrollView,
  type StyleProp,
  StyleSheet,
  type ViewStyle,
} from 'react-native';

import { spacing } from '../theme/tokens';

type Props = { children: ReactNode; style?: StyleProp<ViewStyle> };

/** Chips beside each other, which scroll where they don't all fit. */
export const ChipRow = ({ children, style }: Props) => (
  <ScrollView
    horizontal
    showsHorizontalScrollIndicator={false}
    keyboardShouldPersistTaps="handled"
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
