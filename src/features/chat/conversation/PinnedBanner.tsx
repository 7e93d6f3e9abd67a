import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';

import { Icon } from '../../../components/Icon';
import { IconButton } from '../../../components/IconButton';
import { setMessagePinned } from '../../../database/dao/messagesDao';
import type { Message, MessageType } from '../../../database/records';
import { useTranslation } from '../../../i18n';
import type { PlainKey, Translate } from '../../../i18n/types';
import { chatsChanged } from '../../../sync/chatChanges';
import { useTheme } from '../../../theme/ThemeProvider';
import { letterSpacing, spacing, typography } from '../../../theme/tokens';
import { messageSummary } from '../bubbles/messageSummary';
import { shownText } from '../text/shownText';
import type { MessageFeed } from './messageFeed';

const LABELS: Partial<Record<MessageType, PlainKey<'preview'>>> = {
  image: 'photo',
  video: 'video',
  voice: 'voiceMessage',
  document: 'document',
  location: 'location',
  gif: 'gif',
  sticker: 'sticker',
  view_once_image: 'viewOncePhoto',
  view_once_voice: 'viewOnceVoice',
};

function preview(message: Message, t: Translate): ReactNode {
  if (message.messageType === 'text') return shownText(messageSummary(message));
  const label = LABELS[message.messageType];
  return label ? t('preview', label) : '';
}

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
          {t('conversation', 'pinnedMessage')}
        </Text>
        <Text
          numberOfLines={1}
          style={{ color: theme.textPrimary, fontSize: typography.sizeSm }}
        >
          {preview(message, t)}
        </Text>
      </View>
      <IconButton
        icon="close"
        label={t('conversation', 'unpinMessage')}
        tint={theme.textSecondary}
        onPress={() =>
          void unpin(message).catch((error: unknown) =>
            console.warn('[Conversation] Could not unpin:', error),
          )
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
    textTransform: 'uppercase',
  },
});
