import {
  memo,
  type Ref,
  useDeferredValue,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from 'react';
import {
  ScrollView,
  StyleSheet,
  Text,
  type TextInputKeyPressEvent,
  View,
} from 'react-native';

import { Avatar } from '../../../components/Avatar';
import { Pressable } from '../../../components/Pressable';
import { useGroupMembers } from '../../../components/useGroupMembers';
import { useStableCallback } from '../../../components/useStableCallback';
import { useTranslation } from '../../../i18n';
import { deskKeyboard } from '../../../platform/deskKeyboard';
import { useTheme } from '../../../theme/ThemeProvider';
import { radius, shadows, spacing, typography } from '../../../theme/tokens';
import { leftToRight } from '../../../utils/leftToRight';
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
  ref: Ref<KeyTaker>;
};

/** Gets the keys that are pressed in the text first, and says which it took. */
export type KeyTaker = { take: (press: TextInputKeyPressEvent) => boolean };

/** Stands above the composer while somebody types "@" and a name. */
export function MentionSuggestions({
  conversationId,
  selfUserId,
  draft,
  onPick,
  ref,
}: Props) {
  const theme = useTheme();
  const members = useMembers(conversationId, selfUserId);
  // First the letter, then what it leads to.
  const asked = useDeferredValue(
    activeMentionQuery(draft) === null ? '' : draft,
  );
  const matches = useMemo(
    () => suggestMembers(members, asked),
    [members, asked],
  );
  const list = useRef<ScrollView>(null);
  // The first, until the arrows choose another.
  const [moved, setMoved] = useState({ asked: '', to: 0 });
  const chosen = moved.asked === asked ? moved.to : 0;
  useImperativeHandle(ref, () => ({
    take(press) {
      // As the text is now: a quick hand is ahead of the list.
      const found = suggestMembers(members, draft);
      const step = deskKeyboard.steps(press);
      const picked = found[draft === asked ? chosen : 0];
      if (!picked || (step === 0 && !deskKeyboard.sends(press))) return false;
      press.preventDefault();
      if (step === 0) onPick(completeMention(draft, picked.username));
      else {
        const to = (chosen + step + found.length) % found.length;
        setMoved({ asked: draft, to });
        list.current?.scrollTo({ y: (to + 1) * ROW - HEIGHT, animated: false });
      }
      return true;
    },
  }));
  const pick = useStableCallback((username: string) =>
    onPick(completeMention(draft, username)),
  );
  if (matches.length === 0) return null;
  return (
    <ScrollView
      ref={list}
      keyboardShouldPersistTaps="always"
      style={[
        styles.box,
        { backgroundColor: theme.surface, borderColor: theme.border },
      ]}
    >
      {matches.map((member, at) => (
        <Suggestion
          key={member.id}
          member={member}
          isChosen={at === chosen && deskKeyboard.isThere()}
          onPick={pick}
        />
      ))}
    </ScrollView>
  );
}

type SuggestionProps = {
  member: MemberSuggestion;
  isChosen: boolean;
  onPick: (username: string) => void;
};

/** Most stay while letters are typed, and aren't drawn again. */
const Suggestion = memo(function Suggestion({
  member: { username, displayName },
  isChosen,
  onPick,
}: SuggestionProps) {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <Pressable
      aria-label={t('conversation', 'mention', { name: displayName })}
      accessibilityHint={`@${username}`}
      onPress={() => onPick(username)}
      style={({ pressed }) => [
        styles.row,
        (pressed || isChosen) && { backgroundColor: theme.selected },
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
          style={{ color: theme.textSecondary, fontSize: typography.sizeXs }}
        >
          {leftToRight(`@${username}`)}
        </Text>
      </View>
    </Pressable>
  );
});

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

const HEIGHT = 240;
const ROW = 48;

const styles = StyleSheet.create({
  // Over the messages, which stay where they are.
  box: {
    position: 'absolute',
    bottom: '100%',
    start: spacing.sm,
    end: spacing.sm,
    maxHeight: HEIGHT,
    marginBottom: spacing.sm,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: radius.md,
    ...shadows.small,
  },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    minHeight: ROW,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
  },
  names: { flex: 1 },
  name: { fontWeight: '600' },
});
