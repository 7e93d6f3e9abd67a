import { FlatList, StyleSheet, Text, useWindowDimensions } from 'react-native';

import type { IconName } from '../theme/iconName';
import { useTheme } from '../theme/ThemeProvider';
import { spacing } from '../theme/tokens';
import { Sheet } from './Sheet';
import { SheetRow } from './SheetRow';

export type SheetOption<Key extends string = string> = {
  key: Key;
  label: string;
  icon?: IconName;
  destructive?: boolean;
  /** Given for every option where one of them holds now. */
  selected?: boolean;
};

/** The lowest that a row can be. */
const ROW_HEIGHT = 54;

type Props<Key extends string> = {
  visible: boolean;
  title?: string;
  options: readonly SheetOption<Key>[];
  /** Called after `onClose`. */
  onSelect: (key: Key) => void;
  onClose: () => void;
  closeLabel?: string;
};

/** What can be done with something, as a list to choose from. */
export function OptionsSheet<Key extends string>({
  visible,
  title,
  options,
  onSelect,
  onClose,
  closeLabel,
}: Props<Key>) {
  const theme = useTheme();
  const { height } = useWindowDimensions();
  return (
    <Sheet
      visible={visible}
      label={title}
      onClose={onClose}
      closeLabel={closeLabel}
      scrollable={false}
      header={
        title && (
          <Text
            role="heading"
            numberOfLines={2}
            style={[styles.title, { color: theme.textSecondary }]}
          >
            {title}
          </Text>
        )
      }
    >
      <FlatList
        data={options}
        keyExtractor={({ key }) => key}
        renderItem={({ item: { key, ...option } }) => (
          <SheetRow
            {...option}
            onPress={() => {
              onClose();
              onSelect(key);
            }}
          />
        )}
        // As many as make the sheet as high as it can be: it must not grow later.
        initialNumToRender={Math.ceil(height / ROW_HEIGHT)}
        bounces={false}
        overScrollMode="never"
        keyboardShouldPersistTaps="handled"
        showsVerticalScrollIndicator={false}
      />
    </Sheet>
  );
}

const styles = StyleSheet.create({
  title: {
    fontSize: 13,
    fontWeight: '700',
    paddingHorizontal: spacing.xl,
  },
});
