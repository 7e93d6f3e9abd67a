import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Card } from '../../../components/Card';
import { IconButton } from '../../../components/IconButton';
import { PressableRow } from '../../../components/PressableRow';
import type { Message } from '../../../database/records';
import { useTranslation } from '../../../i18n';
import { messageSummary } from '../../../messages/messageSummary';
import { textAlignOf } from '../../../messages/textDirection';
import type { StarredMessage } from '../../../sync/messageStore';
import { useTheme } from '../../../theme/ThemeProvider';
import { layout, spacing, typeStyles, typography } from '../../../theme/tokens';
import { formatDayAndTime } from '../../../utils/date';
import { FoundText } from '../search/FoundText';

type Props = {
  starred: StarredMessage;
  query: string;
  onOpen: (starred: StarredMessage) => void;
  onUnstar: (message: Message) => Promise<void>;
};

export const StarredCard = memo(function StarredCard({
  starred,
  query,
  onOpen,
  onUnstar,
}: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const { message, conversationTitle, senderName } = starred;
  const summary = messageSummary(message);
  const time = formatDayAndTime(message.createdAt, {
    day: 'numeric',
    month: 'short',
    year: 'numeric',
  });
  const small = { color: theme.textSecondary, fontSize: typography.sizeXs };
  return (
    <Card style={styles.card}>
      <PressableRow
        testID="starred-message"
        // A screen reader says nothing else of what is inside.
        aria-label={[
          t('starredScreen', 'openFrom', { name: senderName }),
          summary,
          time,
        ].join(', ')}
        accessibilityHint={conversationTitle}
        onPress={() => onOpen(starred)}
        style={styles.content}
      >
        <Text
          numberOfLines={1}
          style={[typeStyles.chatName, styles.title, { color: theme.brand }]}
        >
          {conversationTitle}
        </Text>
        <Text numberOfLines={1} style={[styles.sender, small]}>
          {senderName}
        </Text>
        <FoundText
          message={message}
          query={query}
          color={theme.textPrimary}
          lines={3}
          textAlign={textAlignOf(summary)}
        />
        <Text style={[styles.time, small]}>{time}</Text>
      </PressableRow>
      {/* Beside the other button: a screen reader finds none inside another. */}
      <View style={styles.star}>
        <IconButton
          icon="star"
          label={t('starredScreen', 'removeStar')}
          tint={theme.warning}
          onPress={() => void onUnstar(message)}
        />
      </View>
    </Card>
  );
});

const styles = StyleSheet.create({
  card: { marginBottom: spacing.sm },
  content: { padding: spacing.lg },
  title: { marginEnd: layout.touchTarget - spacing.sm },
  sender: { marginTop: 2, marginBottom: spacing.sm },
  time: { marginTop: spacing.sm },
  star: { position: 'absolute', top: spacing.xs, end: spacing.xs },
});
