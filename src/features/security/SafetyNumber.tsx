import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { LeftToRight } from '../../components/LeftToRight';
import { useTheme } from '../../theme/ThemeProvider';
import { radius, spacing, typography } from '../../theme/tokens';

/** Half of the groups, with the signs between them. */
const LENGTH = 14;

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
        <Line text={number.slice(0, LENGTH)}>
          {/* Only whoever copies the number needs the sign between the lines. */}
          <Text style={styles.unseen}>{number.charAt(LENGTH)}</Text>
        </Line>
        <Line text={number.slice(LENGTH + 1)} />
      </LeftToRight>
    </View>
  );
}

function Line({ text, children }: { text: string; children?: ReactNode }) {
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
      {children}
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
  unseen: { fontSize: 1, letterSpacing: 0, color: 'transparent' },
});
