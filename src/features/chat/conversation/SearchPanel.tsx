import { FlatList, StyleSheet, Text, View } from 'react-native';

import { useKeyboardAtOnce } from '../../../components/bringKeyboard';
import { LiveRegion } from '../../../components/LiveRegion';
import { Pressable } from '../../../components/Pressable';
import { SearchInput } from '../../../components/SearchInput';
import { useBackButton } from '../../../components/useBackButton';
import type { Message } from '../../../database/records';
import { useTranslation } from '../../../i18n';
import type { Translate } from '../../../i18n/types';
import { alongLayout } from '../../../messages/textDirection';
import { useTheme } from '../../../theme/ThemeProvider';
import { spacing, typography } from '../../../theme/tokens';
import { formatListTime } from '../../../utils/date';
import type { NameOf } from '../openChat/useChatDetails';
import { FoundText } from '../search/FoundText';
import { useChatSearch } from './useChatSearch';

type Props = {
  conversationId: string;
  nameOf: NameOf;
  onPick: (messageId: string) => void;
  onClose: () => void;
};

function resultLine(hits: Message[] | null, t: Translate): string {
  if (!hits) return t('chat', 'searching');
  if (hits.length === 0) return t('chat', 'noneFound');
  if (hits.length === 1) return t('chat', 'oneResult');
  return t('chat', 'manyResults', { count: hits.length });
}

/** Finds texts of this chat. */
export function SearchPanel({
  conversationId,
  nameOf,
  onPick,
  onClose,
}: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const field = useKeyboardAtOnce();
  useBackButton(onClose);
  const { query, setQuery, hits } = useChatSearch(conversationId);
  const isAsked = query.trim() !== '';
  return (
    <View
      style={[
        styles.panel,
        {
          borderBottomColor: theme.border,
          backgroundColor: theme.background,
        },
      ]}
    >
      <SearchInput
        ref={field}
        value={query}
        onChangeText={setQuery}
        placeholder={t('conversation', 'searchPlaceholder')}
        loading={isAsked && hits === null}
      />
      <LiveRegion>
        {isAsked && (
          <Text
            style={[
              styles.count,
              { color: theme.textSecondary, fontSize: typography.sizeXs },
            ]}
          >
            {resultLine(hits, t)}
          </Text>
        )}
      </LiveRegion>
      {isAsked && hits !== null && hits.length > 0 && (
        <FlatList
          data={hits}
          keyExtractor={({ clientMessageId }) => clientMessageId}
          keyboardShouldPersistTaps="handled"
          initialNumToRender={8}
          style={styles.hits}
          renderItem={({ item }) => (
            <Pressable
              onPress={() => onPick(item.id)}
              style={({ pressed }) => [styles.hit, pressed && styles.pressed]}
            >
              <FoundText
                message={item}
                query={query}
                color={theme.textPrimary}
              />
              <Text
                style={{
                  color: theme.textSecondary,
                  fontSize: typography.sizeXs,
                }}
              >
                {alongLayout(
                  [nameOf(item.senderId), formatListTime(item.createdAt)]
                    .filter(Boolean)
                    .map((part) => `\u2068${part}\u2069`)
                    .join(' · '),
                )}
              </Text>
            </Pressable>
          )}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  panel: {
    // Over the field, which a keyboard brings up to it on small phones.
    zIndex: 1,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  count: { marginTop: spacing.sm, marginStart: spacing.xs },
  hits: { flexGrow: 0, maxHeight: 280, marginTop: spacing.xs },
  hit: { paddingVertical: spacing.sm, paddingHorizontal: spacing.xs, gap: 2 },
  pressed: { opacity: 0.6 },
});
