import { useDeferredValue, useMemo } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';

import { Avatar } from '../../../components/Avatar';
import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';
import { useTheme } from '../../../theme/ThemeProvider';
import { radius, shadows, spacing, typography } from '../../../theme/tokens';
import { leftToRight } from '../../../utils/leftToRight';
import { useGroupMembers } from '../../groups/useGroupMembers';
import {
  activeMentionQuery,
  completeMention,
  suggestMembers,
  type MemberSuggestion,
} from './mentions';

type Props = {
  conversationId: string;
  selfUserId: string | null;
  draft: string;
  /** Gets the whole draft with the mention written out. */
  onPick: (draft: string) => void;
};

/** Stands above the composer while somebody types "@" and a name. */
export function MentionSuggestions({
  conversationId,
  selfUserId,
  draft,
  onPick,
}: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const members = useMembers(conversationId, selfUserId);
  // First the letter, then what it leads to.
  const asked = useDeferredValue(
    activeMentionQuery(draft) === null ? '' : draft,
  );
  const matches = useMemo(
    () => suggestMembers(members, asked),
    [members, asked],
  );
  if (matches.length === 0) return null;
  return (
    <ScrollView
      keyboardShouldPersistTaps="always"
      style={[
        styles.box,
        { backgroundColor: theme.surface, borderColor: theme.border },
      ]}
    >
      {matches.map(({ id, username, displayName }) => (
        <Pressable
          key={id}
          aria-label={t('conversation', 'mention', { name: displayName })}
          onPress={() => onPick(completeMention(draft, username))}
          style={({ pressed }) => [
            styles.row,
            pressed && { backgroundColor: theme.selected },
          ]}
        >
          <Avatar name={displayName} size={32} />
          <View style={styles.names}>
            <Text
              numberOfLines={1}
              style={[
                styles.name,
                { color: theme.textPrimary, fontSize: typography.sizeSm },
              ]}
            >
              {displayName}
            </Text>
            <Text
              numberOfLines={1}
              style={{
                color: theme.textSecondary,
                fontSize: typography.sizeXs,
              }}
            >
              {leftToRight(`@${username}`)}
            </Text>
          </View>
        </Pressable>
      ))}
    </ScrollView>
  );
}

/** Everybody else with a username. */
function useMembers(
  conversationId: string,
  selfUserId: string | null,
): MemberSuggestion[] {
  const { members } = useGroupMembers(conversationId);
  return useMemo(
    () =>
      members
        .filter(({ userId, username }) => userId !== selfUserId && username)
        .map(({ userId, ...member }) => ({ id: userId, ...member })),
    [members, selfUserId],
  );
}

const styles = StyleSheet.create({
  // Over the messages, which stay where they are.
  box: {
    position: 'absolute',
    bottom: '100%',
    start: spacing.sm,
    end: spacing.sm,
    maxHeight: 240,
    marginBottom: spacing.sm,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: radius.md,
    ...shadows.small,
  },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    minHeight: 48,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
  },
  names: { flex: 1 },
  name: { fontWeight: '600' },
});
