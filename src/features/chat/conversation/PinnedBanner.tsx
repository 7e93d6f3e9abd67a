import { StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';

import { Icon } from '../../../components/Icon';
import { IconButton } from '../../../components/IconButton';
import { setMessagePinned } from '../../../database/dao/messageChangesDao';
import type { Message } from '../../../database/records';
import { useTranslation } from '../../../i18n';
import { messageSummary } from '../../../messages/messageSummary';
import { typeLabel } from '../../../messages/typeLabel';
import { chatsChanged } from '../../../services/chatChanges';
import { showToast } from '../../../store/toasts';
import { useTheme } from '../../../theme/ThemeProvider';
import { letterSpacing, spacing, typography } from '../../../theme/tokens';
import type { MessageFeed } from '../openChat/messageFeed';
import { cardTitle } from '../text/cardTitle';
import { shownPreview } from '../text/shownText';

async function unpin({ conversationId, id }: Message): Promise<void> {
  await setMessagePinned(conversationId, id, null);
  chatsChanged([conversationId]);
}

/** The message that the person wants to keep in sight. */
export function PinnedBanner({ feed }: { feed: MessageFeed }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const message = useStore(feed.store, ({ pinned }) => pinned);
  if (!message) return null;
  const title = cardTitle(message);
  return (
    <View
      style={[
        styles.banner,
        { backgroundColor: theme.surface, borderBottomColor: theme.border },
      ]}
    >
      <Icon name="pin" size={18} color={theme.brand} />
      <View style={styles.texts}>
        <Text style={[styles.label, { color: theme.brand }]}>
          {t('conversation', 'pinnedMessage').toUpperCase()}
        </Text>
        <Text
          numberOfLines={1}
          style={{ color: theme.textPrimary, fontSize: typography.sizeSm }}
        >
          {title
            ? shownPreview(title)
            : (!message.bringsHistory && typeLabel(message.messageType)) ||
              shownPreview(messageSummary(message))}
        </Text>
      </View>
      <IconButton
        icon="close"
        label={t('conversation', 'unpinMessage')}
        tint={theme.textSecondary}
        onPress={() =>
          void unpin(message).catch((error: unknown) => {
            console.warn('[Conversation] Could not unpin:', error);
            showToast(t('accountScreen', 'somethingWrong'), 'error');
          })
        }
      />
    </View>
  );
}

const styles = StyleSheet.create({
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingStart: spacing.lg,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  texts: { flex: 1, minWidth: 0, paddingVertical: spacing.xs },
  label: {
    fontSize: 11,
    fontWeight: '700',
    letterSpacing: letterSpacing(0.4),
  },
});
