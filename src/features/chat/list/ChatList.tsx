import { FlashList, type FlashListRef } from '@shopify/flash-list';
import { useCallback, useRef, type ReactElement, type Ref } from 'react';
import {
  Platform,
  StyleSheet,
  type TextInput,
  useWindowDimensions,
  View,
} from 'react-native';

import { useLater } from '../../../components/useLater';
import { usePullToRefresh } from '../../../components/usePullToRefresh';
import type { ConversationPreview } from '../../../database/records';
import { useTheme } from '../../../theme/ThemeProvider';
import { AboveChats } from './AboveChats';
import { ChatRow } from './ChatRow';
import { syncFromServer } from './chatListStore';
import { MovingCell, RowsContext } from './MovingCell';
import { useRoomForNewChat } from './NewChatButton';
import { useListPlace } from './useListPlace';
import { useRowMoves } from './useRowMoves';
import { useToday } from './useToday';

type Props = {
  userId: string;
  searchRef: Ref<TextInput>;
  /** None until they are known. */
  chats?: ConversationPreview[];
  /** The chat that is open beside the list. */
  selectedId: string | undefined;
  onOpen: (chat: ConversationPreview) => void;
  onLongPress: (chat: ConversationPreview) => void;
  footer?: ReactElement;
  /** In place of the chats. */
  empty: ReactElement | null;
};

/** A quick finger passes this in some 110 ms. */
const DRAWN_AHEAD = 900;
/** Leaves the first rows their time. */
const SETTLING_MS = 400;
/** As many rows as a phone shows; the list would draw them in twos. */
const AT_ONCE = { initialDrawBatchSize: 12 };

const NONE: ConversationPreview[] = [];

const keyOf = ({ id }: ConversationPreview) => id;

function useRowHeight(): number {
  const { fontScale } = useWindowDimensions();
  return Math.round(Math.max(74, 22 + 46 * fontScale));
}

export function ChatList(props: Props) {
  const { userId, chats = NONE, selectedId, onOpen, onLongPress } = props;
  const theme = useTheme();
  const today = useToday();
  const height = useRowHeight();
  const room = useRoomForNewChat();
  const list = useRef<FlashListRef<ConversationPreview>>(null);
  const { refreshControl } = usePullToRefresh(() => syncFromServer(userId));

  const { firstSeen, ...place } = useListPlace(list, height);
  const isSettled = useLater(SETTLING_MS);
  const rows = useRowMoves(chats, { list, rowHeight: height, firstSeen });
  const ground = { backgroundColor: theme.background };

  const renderItem = useCallback(
    ({ item }: { item: ConversationPreview }) => (
      <ChatRow
        chat={item}
        height={height}
        today={today}
        isSelected={item.id === selectedId}
        onOpen={onOpen}
        onLongPress={onLongPress}
      />
    ),
    [height, today, selectedId, onOpen, onLongPress],
  );

  return (
    <RowsContext value={rows}>
      <FlashList
        ref={list}
        testID="chat-list"
        data={rows.chats}
        keyExtractor={keyOf}
        renderItem={renderItem}
        drawDistance={isSettled ? DRAWN_AHEAD : 0}
        overrideProps={AT_ONCE}
        {...place}
        keyboardShouldPersistTaps="handled"
        // A browser takes the cursor away also when it scrolls to what is typed.
        keyboardDismissMode={Platform.OS === 'web' ? 'none' : 'on-drag'}
        refreshControl={refreshControl}
        ListHeaderComponent={
          <>
            <AboveChats searchRef={props.searchRef} />
            {/* No gradient between rows that make room for another. */}
            <View
              style={[
                styles.behindRows,
                ground,
                { height: rows.chats.length * height },
              ]}
            />
          </>
        }
        ListFooterComponent={props.footer}
        ListFooterComponentStyle={ground}
        ListEmptyComponent={<View style={ground}>{props.empty}</View>}
        contentContainerStyle={{ paddingBottom: room }}
        CellRendererComponent={MovingCell}
      />
    </RowsContext>
  );
}

const styles = StyleSheet.create({
  behindRows: { position: 'absolute', top: '100%', start: 0, end: 0 },
});
