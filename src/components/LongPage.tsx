import type { ReactElement, ReactNode } from 'react';
import {
  FlatList,
  type RefreshControlProps,
  type StyleProp,
  StyleSheet,
  type ViewStyle,
} from 'react-native';

import { useRoomBelow } from './Screen';

type Props = {
  children: ReactNode;
  style?: StyleProp<ViewStyle>;
  /** Of what scrolls. */
  contentContainerStyle?: StyleProp<ViewStyle>;
  /** What a pull at the top does. */
  refreshControl?: ReactElement<RefreshControlProps>;
};

/**
 * A page that scrolls as a whole, with long lists in it: a FlatList inside draws
 * only those of its rows that are near the screen, which lets it reach its edge.
 */
export function LongPage({
  children,
  style,
  contentContainerStyle,
  refreshControl,
}: Props) {
  const room = useRoomBelow();
  return (
    <FlatList
      data={NO_ROWS}
      renderItem={null}
      ListHeaderComponent={<>{children}</>}
      keyboardShouldPersistTaps="handled"
      showsVerticalScrollIndicator={false}
      refreshControl={refreshControl}
      style={[styles.page, style]}
      contentContainerStyle={{ paddingBottom: room }}
      ListHeaderComponentStyle={contentContainerStyle}
    />
  );
}

const NO_ROWS: never[] = [];

const styles = StyleSheet.create({ page: { flex: 1 } });
