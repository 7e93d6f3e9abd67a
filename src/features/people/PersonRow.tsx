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
  right?: ReactNode;
  avatarSize?: number;
  testID?: string;
};

/** Somebody in a list of people. */
export const PersonRow = memo(function PersonRow({
  name,
  avatarName = name,
  avatarUrl,
  line,
  label,
  isBusy = false,
  disabled = false,
  isChosen,
  onPress,
  onInfo,
  infoLabel,
  right,
  avatarSize = 50,
  testID,
}: Props) {
  const theme = useTheme();
  const picture = (
    <Avatar name={avatarName} url={avatarUrl} size={avatarSize} />
  );
  return (
    <PressableRow
      testID={testID}
      role={isChosen === undefined ? 'button' : 'checkbox'}
      aria-checked={isChosen}
      aria-label={label}
      aria-busy={isBusy}
      disabled={disabled}
      onPress={onPress}
      onLongPress={onInfo}
      style={styles.row}
    >
      {onInfo ? (
        <Pressable aria-label={infoLabel} reach={8} onPress={onInfo}>
          {picture}
        </Pressable>
      ) : (
        picture
      )}
      <View style={styles.texts}>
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
        ) : null}
      </View>
      {isBusy ? <ActivityIndicator size="small" color={theme.brand} /> : right}
    </PressableRow>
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
});
