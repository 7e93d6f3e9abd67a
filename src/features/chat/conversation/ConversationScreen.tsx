import { Activity, memo, useContext, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { PaneWidthContext, useSplitView } from '../../../components/splitView';
import { BuiltAheadContext } from '../../../platform/coveredScreen';
import { useAuthStore } from '../../../services/authStore';
import {
  type ConversationParams,
  paramsFor,
} from '../../../services/openConversation';
import { useTheme } from '../../../theme/ThemeProvider';
import { ChatsScreen } from '../list/ChatsScreen';
import { findAhead, useChatsAhead } from '../list/drawnAhead';
import { useListedChat } from '../openChat/useListedChat';
import { ConversationView } from './ConversationView';
import { LockGate } from './LockGate';

/** An open chat, on a wide screen beside the list of all. */
export function ConversationScreen(params: ConversationParams) {
  const theme = useTheme();
  const { split, listWidth, chatWidth } = useSplitView();
  const ownUserId = useAuthStore((state) => state.session?.user.id);
  if (!ownUserId) return null;
  return (
    <View style={[styles.panes, { backgroundColor: theme.background }]}>
      {split && (
        <View
          style={[
            styles.list,
            { width: listWidth, borderEndColor: theme.border },
          ]}
        >
          <ChatsScreen paneFor={params.id} />
        </View>
      )}
      {/* Always in the same place: the chat goes on when a tablet is turned. */}
      <PaneWidthContext value={chatWidth}>
        <View style={styles.chat}>
          <Chats {...params} ownUserId={ownUserId} />
        </View>
      </PaneWidthContext>
    </View>
  );
}

type ListedProps = ConversationParams & { ownUserId: string };

type Drawn = { key: string; params: ConversationParams };

/**
 * The open chat, beside others that wait unseen to be opened. It is one of those
 * if it was among them.
 */
function Chats({ ownUserId, ...params }: ListedProps) {
  const isAhead = useContext(BuiltAheadContext);
  const ahead = useChatsAhead(({ chats }) => chats);
  const [open, setOpen] = useState<{ id: string; key: string }>();
  // The browser's way back leaves the screen built.
  if (isAhead && open) setOpen(undefined);
  if (!isAhead && open?.id !== params.id)
    setOpen({ id: params.id, key: findAhead(params)?.key ?? params.id });
  const drawn = ahead.map(({ key, listed }): Drawn => ({
    key,
    params: paramsFor(listed),
  }));
  const opened = drawn.find(({ key }) => key === open?.key);
  if (opened) opened.params = params;
  else if (open) drawn.push({ key: open.key, params });
  return drawn.map(({ key, params: own }) => (
    <Activity key={key} mode={key === open?.key ? 'visible' : 'hidden'}>
      <View id={key} style={styles.chat}>
        <LockGate conversationId={own.id}>
          <ListedConversation {...own} ownUserId={ownUserId} />
        </LockGate>
      </View>
    </Activity>
  ));
}

/**
 * Draws nothing before the whole chat can be drawn, and not anew when another
 * screen opens over it.
 */
const ListedConversation = memo(function ListedConversation(
  props: ListedProps,
) {
  const listed = useListedChat(props.id, props.ownUserId);
  if (listed === undefined) return null;
  return <ConversationView {...props} listed={listed} />;
});

const styles = StyleSheet.create({
  panes: { flex: 1, flexDirection: 'row' },
  list: { borderEndWidth: StyleSheet.hairlineWidth },
  chat: { flex: 1, minWidth: 0 },
});
