import { useDeferredValue } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { PressableRow } from '../../../components/PressableRow';
import { SectionHeader } from '../../../components/SectionHeader';
import { openConversation } from '../../../services/openConversation';
import { useTheme } from '../../../theme/ThemeProvider';
import {
  column,
  layout,
  spacing,
  typeStyles,
  typography,
} from '../../../theme/tokens';
import { formatListTime } from '../../../utils/date';
import { FoundText } from '../search/FoundText';
import type { MessageHit } from '../search/searchMessages';

/** As many as fill a phone's screen. The others follow. */
const FIRST = 12;

type Props = { hits: MessageHit[]; query: string };

/** Messages that were found, below the chats. */
export const MessageHits = ({ hits, query }: Props) =>
  // Made anew for each search.
  hits.length > 0 && <Hits hits={hits} query={query} />;

function Hits({ hits, query }: Props) {
  const drawn = useDeferredValue(hits, hits.slice(0, FIRST));
  return (
    <View style={column}>
      <View style={styles.heading}>
        <SectionHeader title="MESSAGES" />
      </View>
      {drawn.map((hit) => (
        <HitRow key={hit.message.id} hit={hit} query={query} />
      ))}
    </View>
  );
}

function HitRow({ hit, query }: { hit: MessageHit; query: string }) {
  const theme = useTheme();
  const { message, conversationTitle } = hit;
  return (
    <PressableRow
      testID="message-hit"
      onPress={() =>
        openConversation({
          id: message.conversationId,
          initialName: conversationTitle,
          focusMessageId: message.id,
        })
      }
      style={styles.row}
    >
      <View style={styles.head}>
        <Text
          numberOfLines={1}
          style={[
            typeStyles.chatName,
            styles.title,
            { color: theme.textPrimary },
          ]}
        >
          {conversationTitle}
        </Text>
        <Text style={[styles.time, { color: theme.textSecondary }]}>
          {formatListTime(message.createdAt)}
        </Text>
      </View>
      <FoundText message={message} query={query} color={theme.textSecondary} />
    </PressableRow>
  );
}

const styles = StyleSheet.create({
  heading: { paddingHorizontal: layout.screenGutter, paddingTop: spacing.sm },
  row: {
    gap: 2,
    paddingHorizontal: layout.screenGutter,
    paddingVertical: spacing.sm + 2,
  },
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: spacing.sm,
  },
  title: { flexShrink: 1 },
  // Beside a long title a browser would break it into two lines.
  time: { flexShrink: 0, fontSize: typography.sizeXs },
});
