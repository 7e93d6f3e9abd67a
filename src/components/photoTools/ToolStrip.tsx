import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, type ViewStyle } from 'react-native';

import { keepsFocus } from '../keepsFocus';
import { ToolPlate } from './ToolButton';

type Props = { children: ReactNode; style?: ViewStyle };

/** One row of things to pick, which scrolls where it has no room. */
export const ToolStrip = ({ children, style }: Props) => (
  <ToolPlate {...keepsFocus} style={[styles.plate, style]}>
    <ScrollView
      horizontal
      keyboardShouldPersistTaps="always"
      showsHorizontalScrollIndicator={false}
      contentContainerStyle={styles.row}
    >
      {children}
    </ScrollView>
  </ToolPlate>
);

const styles = StyleSheet.create({
  plate: { maxWidth: '100%', overflow: 'hidden' },
  row: { paddingHorizontal: 6 },
});
