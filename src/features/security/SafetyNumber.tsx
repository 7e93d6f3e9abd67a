import { StyleSheet, Text, View } from 'react-native';

import { LeftToRight } from '../../components/LeftToRight';
import { useTheme } from '../../theme/ThemeProvider';
import { radius, spacing, typography } from '../../theme/tokens';

/** Half of the groups, each with the sign that follows it. */
const LENGTH = 15;
const NO_BREAK = '\u00a0';

/**
 * In two lines of three groups, so that people find the place again where they
 * were, whatever the size of their phones and whichever way they read.
 */
export function SafetyNumber({ number }: { number: string }) {
  const theme = useTheme();
  return (
    <View
      role="img"
      aria-label={number.replace(/\d(?=\d)/g, '$& ').replaceAll('-', ', ')}
      style={[
        styles.box,
        { backgroundColor: theme.surface, borderColor: theme.border },
      ]}
    >
      <LeftToRight>
        {/* Equally long, so that large letters shrink equally. */}
        <Line text={number.slice(0, LENGTH)} />
        <Line text={number.slice(LENGTH).padEnd(LENGTH, NO_BREAK)} />
      </LeftToRight>
    </View>
  );
}

function Line({ text }: { text: string }) {
  const theme = useTheme();
  return (
    <Text
      selectable
      numberOfLines={1}
      adjustsFontSizeToFit
      style={[styles.line, { color: theme.brand }]}
    >
      {text.split(/(-)/).map((part, place) =>
        part === '-' ? (
          <Text key={place} style={{ color: theme.textTertiary }}>
            {part}
          </Text>
        ) : (
          part
        ),
      )}
    </Text>
  );
}

const styles = StyleSheet.create({
  box: {
    alignSelf: 'stretch',
    alignItems: 'center',
    borderWidth: 1,
    borderRadius: radius.lg,
    paddingVertical: spacing.lg,
    paddingHorizontal: spacing.sm,
  },
  line: {
    fontFamily: 'monospace',
    fontSize: typography.sizeXxl,
    fontWeight: typography.weightBold,
    lineHeight: typography.sizeXxl * 1.5,
    letterSpacing: 1,
  },
});
