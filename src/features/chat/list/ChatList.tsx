import { FlashList, type FlashListRef } from '@shopify/flash-list';
import { useCallback, useRef, useState, type ReactElement } from 'react';
import { RefreshControl, useWindowDimensions, View } from 'react-native';

import type { ConversationPreview } from '../../../database/records';
import { useTheme } from '../../../theme/ThemeProvider';
import { AboveChats } from './AboveChats';
import { ChatRow } from './ChatRow';
import { syncFromServer } from './chatListStore';
import { MovingCell, MovingContext } from './MovingCell';
import { useRoomForNewChat } from './NewChatButton';
import { useIsMoving } from './useIsMoving';
import { useListPlace } from './useListPlace';
import { useToday } from './useToday';

type Props = {
  userId: string;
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

/** Measured: a quick finger sees no gap on a slow phone. */
const DRAWN_AHEAD = 600;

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
  const [isRefreshing, setIsRefreshing] = useState(false);

  const { isAtTop, ...place } = useListPlace(list, height);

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

  async function refresh() {
    setIsRefreshing(true);
    await syncFromServer(userId);
    setIsRefreshing(false);
  }

  return (
    <MovingContext value={useIsMoving(chats, isAtTop)}>
      <FlashList
        ref={list}
        testID="chat-list"
        data={chats}
        keyExtractor={keyOf}
        renderItem={renderItem}
        drawDistance={DRAWN_AHEAD}
        // Who reads further down isn't moved; at the top the newest chat shows.
        maintainVisibleContentPosition={{ disabled: isAtTop }}
        {...place}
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
        ListHeaderComponent={<AboveChats />}
        ListFooterComponent={props.footer}
        ListFooterComponentStyle={ground}
        ListEmptyComponent={<View style={ground}>{props.empty}</View>}
        contentContainerStyle={{ paddingBottom: room }}
        CellRendererComponent={MovingCell}
      />
    </MovingContext>
  );
}
