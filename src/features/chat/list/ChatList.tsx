import {
  useCallback,
  useEffect,
  useRef,
  useState,
  type ReactElement,
} from 'react';
import {
  FlatList,
  RefreshControl,
  StyleSheet,
  useWindowDimensions,
} from 'react-native';

import type { ConversationPreview } from '../../../database/records';
import { useTheme } from '../../../theme/ThemeProvider';
import { ChatRow } from './ChatRow';
import { syncFromServer } from './chatListStore';
import { useListViewStore } from './listView';
import { ROOM_FOR_NEW_CHAT } from './NewChatButton';
import { useToday } from './useToday';

type Props = {
  userId: string;
  chats: ConversationPreview[];
  /** The chat that is open beside the list. */
  selectedId: string | undefined;
  onOpen: (chat: ConversationPreview) => void;
  onLongPress: (chat: ConversationPreview) => void;
  footer: ReactElement | null;
  empty: ReactElement | null;
};

const keyOf = ({ id }: ConversationPreview) => id;

/** All of one height, so that the list knows where each is without drawing it. */
function useRowHeight(): number {
  const { fontScale } = useWindowDimensions();
  return Math.round(Math.max(74, 22 + 46 * fontScale));
}

export function ChatList(props: Props) {
  const { userId, chats, selectedId, onOpen, onLongPress } = props;
  const theme = useTheme();
  const today = useToday();
  const rowHeight = useRowHeight();
  const { height } = useWindowDimensions();
  const list = useRef<FlatList>(null);
  const [isRefreshing, setIsRefreshing] = useState(false);

  useEffect(
    () =>
      useListViewStore.subscribe(() =>
        list.current?.scrollToOffset({ offset: 0, animated: false }),
      ),
    [],
  );

  const renderItem = useCallback(
    ({ item }: { item: ConversationPreview }) => (
      <ChatRow
        chat={item}
        height={rowHeight}
        today={today}
        isSelected={item.id === selectedId}
        onOpen={onOpen}
        onLongPress={onLongPress}
      />
    ),
    [rowHeight, today, selectedId, onOpen, onLongPress],
  );

  async function refresh() {
    setIsRefreshing(true);
    await syncFromServer(userId);
    setIsRefreshing(false);
  }

  return (
    <FlatList
      ref={list}
      data={chats}
      keyExtractor={keyOf}
      renderItem={renderItem}
      getItemLayout={(_, index) => ({
        index,
        length: rowHeight,
        offset: index * rowHeight,
      })}
      initialNumToRender={Math.ceil(height / rowHeight)}
      maxToRenderPerBatch={12}
      updateCellsBatchingPeriod={16}
      windowSize={9}
      maintainVisibleContentPosition={{ minIndexForVisible: 0 }}
      keyboardShouldPersistTaps="handled"
      keyboardDismissMode="on-drag"
      refreshControl={
        <RefreshControl
          refreshing={isRefreshing}
          onRefresh={() => void refresh()}
          tintColor={theme.brand}
          colors={[theme.brand]}
        />
      }
      ListFooterComponent={props.footer}
      ListEmptyComponent={props.empty}
      contentContainerStyle={styles.content}
    />
  );
}

const styles = StyleSheet.create({
  content: { flexGrow: 1, paddingBottom: ROOM_FOR_NEW_CHAT },
});
