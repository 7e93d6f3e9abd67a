import { StyleSheet, Text, View } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';
import { spacing, typography } from '../theme/tokens';
import { Chip } from './Chip';

export type SelectOption<Value extends string = string> = {
  value: Value;
  label: string;
};

type Props<Value extends string> = {
  label: string;
  /** One that no option has leaves all of them unselected. */
  value: string;
  options: readonly SelectOption<Value>[];
  onSelect: (value: Value) => void;
  /** Without space at the sides, in a card that has its own. */
  flush?: boolean;
  testID?: string;
};

/** A setting with a few choices, all in sight. */
export function SelectRow<Value extends string>({
  label,
  value,
  options,
  onSelect,
  flush = false,
  testID,
}: Props<Value>) {
  const theme = useTheme();
  return (
    <View testID={testID} style={[styles.row, !flush && styles.inset]}>
      <Text
        style={[
          styles.label,
          { color: theme.textPrimary, fontSize: typography.sizeMd },
        ]}
      >
        {label}
      </Text>
      <View role="group" aria-label={label} style={styles.choices}>
        {options.map((option) => (
          <Chip
            key={option.value}
            label={option.label}
            active={option.value === value}
            onPress={() => onSelect(option.value)}
          />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { paddingVertical: spacing.md, gap: spacing.sm + 2 },
  inset: { paddingHorizontal: spacing.lg },
  label: { fontWeight: '600' },
  choices: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
});
