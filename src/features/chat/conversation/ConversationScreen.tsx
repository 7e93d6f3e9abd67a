import { memo } from 'react';
import { StyleSheet, View } from 'react-native';

import { PaneWidthContext, useSplitView } from '../../../components/splitView';
import { useAuthStore } from '../../../services/authStore';
import type { ConversationParams } from '../../../services/openConversation';
import { useTheme } from '../../../theme/ThemeProvider';
import { ChatsScreen } from '../list/ChatsScreen';
import { ConversationView } from './ConversationView';
import { LockGate } from './LockGate';
import { useListedChat } from './useListedChat';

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
          <LockGate key={params.id} conversationId={params.id}>
            <ListedConversation {...params} ownUserId={ownUserId} />
          </LockGate>
        </View>
      </PaneWidthContext>
    </View>
  );
}

type ListedProps = ConversationParams & { ownUserId: string };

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
