import { FlashList, type FlashListRef } from '@shopify/flash-list';
import {
  memo,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type ReactElement,
  type Ref,
  type RefObject,
} from 'react';
import {
  Platform,
  StyleSheet,
  type TextInput,
  useWindowDimensions,
  View,
} from 'react-native';

import { useLater } from '../../../components/useLater';
import { usePullToRefresh } from '../../../components/usePullToRefresh';
import { useToday } from '../../../components/useToday';
import type { ConversationPreview } from '../../../database/records';
import { useTheme } from '../../../theme/ThemeProvider';
import { AboveChats } from './AboveChats';
import { syncFromServer } from './chatListStore';
import { ChatRow } from './ChatRow';
import {
  noteDrawn,
  onViewableItemsChanged,
  putInSight,
  useInSightStore,
} from './inSight';
import { MovingCell, RowsContext } from './MovingCell';
import { useRoomForNewChat } from './NewChatButton';
import { useListPlace } from './useListPlace';
import { useRowMoves } from './useRowMoves';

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
/** What stands above the rows is at least twice as high. */
const ABOVE_ROWS = 100;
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

/**
 * How far beyond the screen rows are drawn: at first not at all, though the list
 * adds the room above its rows to this. The next ones come once those are seen.
 */
function useDrawDistance() {
  // Beside an open chat a list begins where the first one was left.
  const [areSeen, setSeen] = useState(
    () => useInSightStore.getState().areDrawn,
  );
  const isSettled = useLater(SETTLING_MS);
  const onLoad = useCallback(() => {
    noteDrawn();
    requestAnimationFrame(() => setSeen(true));
  }, []);
  const distance = areSeen ? 0 : -ABOVE_ROWS;
  return { drawDistance: isSettled ? DRAWN_AHEAD : distance, onLoad };
}

export function ChatList({ chats = NONE, ...props }: Props) {
  const height = useRowHeight();
  const list = useRef<FlashListRef<ConversationPreview>>(null);
  const { firstSeen, ...place } = useListPlace(list, height);
  const rows = useRowMoves(chats, { rowHeight: height, firstSeen });
  useEffect(() => {
    putInSight(chats);
    if (chats !== NONE && chats.length === 0) noteDrawn();
  }, [chats]);
  return (
    <RowsContext value={rows}>
      <Rows
        {...props}
        {...place}
        ref={list}
        chats={rows.chats}
        followed={rows.followed}
        height={height}
      />
    </RowsContext>
  );
}

type RowsProps = Omit<Props, 'chats'> &
  Omit<ReturnType<typeof useListPlace>, 'firstSeen'> & {
    ref: RefObject<FlashListRef<ConversationPreview> | null>;
    chats: ConversationPreview[];
    followed: number;
    height: number;
  };

/**
 * Otherwise the list follows its first row wherever that goes. Stands among its
 * rows, so that it says this just before the list would scroll: said any earlier,
 * it also keeps the list from reusing rows, and each chat that comes from far
 * below costs a new one.
 */
function StayInPlace({
  list,
  chats,
}: {
  list: RowsProps['ref'];
  chats: ConversationPreview[];
}) {
  useLayoutEffect(() => {
    list.current?.prepareForLayoutAnimationRender();
  }, [list, chats]);
  return null;
}

/** Drawn anew only for other chats, and not at each step of their moves. */
const Rows = memo(function Rows({ ref, searchRef, ...props }: RowsProps) {
  const { userId, chats, height, selectedId, onOpen, onLongPress } = props;
  const theme = useTheme();
  const today = useToday();
  const room = useRoomForNewChat();
  const { drawDistance, onLoad } = useDrawDistance();
  const { refreshControl } = usePullToRefresh(() => syncFromServer(userId));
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
    <FlashList
      ref={ref}
      testID="chat-list"
      data={chats}
      keyExtractor={keyOf}
      renderItem={renderItem}
      drawDistance={drawDistance}
      overrideProps={AT_ONCE}
      onLoad={chats.length > 0 ? onLoad : undefined}
      onScroll={props.onScroll}
      onCommitLayoutEffect={props.onCommitLayoutEffect}
      onViewableItemsChanged={onViewableItemsChanged}
      keyboardShouldPersistTaps="handled"
      // A browser takes the cursor away also when it scrolls to what is typed.
      keyboardDismissMode={Platform.OS === 'web' ? 'none' : 'on-drag'}
      refreshControl={refreshControl}
      ListHeaderComponent={
        <>
          <AboveChats searchRef={searchRef} />
          {props.followed === 0 && <StayInPlace list={ref} chats={chats} />}
          {/* No gradient between rows that make room for another. */}
          <View
            style={[
              styles.behindRows,
              ground,
              { height: chats.length * height },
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
  );
});

const styles = StyleSheet.create({
  behindRows: { position: 'absolute', top: '100%', start: 0, end: 0 },
});
