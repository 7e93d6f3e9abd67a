import { memo, type ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';

import { Avatar } from '../../components/Avatar';
import { Pressable } from '../../components/Pressable';
import { PressableRow } from '../../components/PressableRow';
import { useTheme } from '../../theme/ThemeProvider';
import { layout, spacing, typeStyles } from '../../theme/tokens';
import { leftToRight } from '../../utils/leftToRight';

type Props = {
  name: string;
  /** Whose initials stand in for a photo, where the row is called otherwise. */
  avatarName?: string;
  avatarUrl?: string | null;
  line?: string;
  /** In place of `line`, where words alone don't say it. */
  detail?: ReactNode;
  /** For screen readers: what a press does. */
  label?: string;
  isBusy?: boolean;
  disabled?: boolean;
  /** Given in a list where several people can be chosen. */
  isChosen?: boolean;
  /** Without it the row is only looked at. */
  onPress?: () => void;
  /** What a press on the picture does, and holding the row. */
  onInfo?: () => void;
  infoLabel?: string;
  /** Says something about them. */
  right?: ReactNode;
  /** Buttons of their own, beside what the row does. */
  actions?: ReactNode;
  avatarSize?: number;
  testID?: string;
};

/** Somebody in a list of people. */
export const PersonRow = memo(function PersonRow({
  name,
  avatarName = name,
  avatarUrl,
  line,
  detail,
  label = line ? `${name}, ${line}` : name,
  isBusy = false,
  disabled = false,
  isChosen,
  onPress,
  onInfo,
  infoLabel,
  right,
  actions,
  avatarSize = 50,
  testID,
}: Props) {
  const theme = useTheme();
  const picture = (
    <Avatar name={avatarName} url={avatarUrl} size={avatarSize} />
  );
  const isPressable = onPress !== undefined;
  return (
    <View testID={isPressable ? undefined : testID} style={styles.row}>
      {/* Below the rest, and not around it: it has buttons, too. */}
      {isPressable && (
        <PressableRow
          testID={testID}
          role={isChosen === undefined ? 'button' : 'checkbox'}
          aria-checked={isChosen}
          aria-label={label}
          aria-busy={isBusy}
          disabled={disabled}
          onPress={onPress}
          onLongPress={onInfo}
          style={StyleSheet.absoluteFill}
        />
      )}
      {onInfo ? (
        <Pressable aria-label={infoLabel} reach={8} onPress={onInfo}>
          {picture}
        </Pressable>
      ) : (
        <View style={styles.seenOnly}>{picture}</View>
      )}
      {/* A press says all of it to screen readers. */}
      <View aria-hidden={isPressable} style={[styles.texts, styles.seenOnly]}>
        <Text
          numberOfLines={1}
          style={[
            typeStyles.chatName,
            styles.text,
            { color: theme.textPrimary },
          ]}
        >
          {name}
        </Text>
        {line ? (
          <Text
            numberOfLines={1}
            style={[
              typeStyles.rowSubtitle,
              styles.text,
              { color: theme.textSecondary },
            ]}
          >
            {leftToRight(line)}
          </Text>
        ) : (
          detail
        )}
      </View>
      {isBusy ? (
        <ActivityIndicator size="small" color={theme.brand} />
      ) : (
        right && (
          <View
            aria-hidden={isPressable}
            style={isPressable && styles.seenOnly}
          >
            {right}
          </View>
        )
      )}
      {actions}
    </View>
  );
});

const styles = StyleSheet.create({
  row: {
    minHeight: layout.rowMinHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: layout.screenGutter,
    paddingVertical: spacing.sm,
  },
  texts: { flex: 1, gap: 1 },
  text: { alignSelf: 'flex-start' },
  // A press goes through to the row.
  seenOnly: { pointerEvents: 'none' },
});
