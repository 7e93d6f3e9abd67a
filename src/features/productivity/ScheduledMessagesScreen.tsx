import { useState } from 'react';
import { FlatList, StyleSheet } from 'react-native';

import { LoadFailed } from '../../components/LoadFailed';
import { Screen, useRoomBelow } from '../../components/Screen';
import { StateView } from '../../components/StateView';
import { usePullToRefresh } from '../../components/usePullToRefresh';
import { Waiting } from '../../components/Waiting';
import { t, useTranslation } from '../../i18n';
import { showAlert, showFailure } from '../../store/dialogs';
import { layout, spacing } from '../../theme/tokens';
import { EditScheduledDialog } from './EditScheduledDialog';
import { ScheduledCard } from './ScheduledCard';
import {
  cancelScheduledMessage,
  type ScheduledMessage,
} from './scheduledMessages';
import { useScheduledMessages } from './useScheduledMessages';

async function cancel(id: string): Promise<void> {
  try {
    await cancelScheduledMessage(id);
  } catch (error) {
    console.warn('[Scheduled] Could not cancel the message:', error);
    showFailure(t('scheduledScreen', 'cancelFailed'), error);
  }
}

/** What waits to be sent, in all chats, and what couldn't be. */
export function ScheduledMessagesScreen() {
  const { t } = useTranslation();
  const room = useRoomBelow();
  const { messages, isShown, failure, reload } = useScheduledMessages();
  const { refreshControl } = usePullToRefresh(reload);
  const [edited, setEdited] = useState<ScheduledMessage | null>(null);
  // Its chat was locked again.
  if (edited && !isShown(edited)) setEdited(null);

  const askToCancel = ({ id }: ScheduledMessage) =>
    showAlert(
      t('scheduledScreen', 'cancelQuestion'),
      t('scheduledScreen', 'cancelBody'),
      [
        { text: t('scheduledScreen', 'keep'), style: 'cancel' },
        {
          text: t('scheduledScreen', 'cancelMessage'),
          style: 'destructive',
          onPress: () => void cancel(id).then(reload),
        },
      ],
    );

  return (
    <Screen toTheEdge>
      <FlatList
        data={messages}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => (
          <ScheduledCard
            message={item}
            onEdit={() => setEdited(item)}
            onCancel={() => askToCancel(item)}
          />
        )}
        contentContainerStyle={[styles.list, { paddingBottom: room }]}
        refreshControl={refreshControl}
        ListEmptyComponent={
          messages ? (
            <StateView
              icon="time-outline"
              title={t('scheduledScreen', 'emptyTitle')}
              message={t('scheduledScreen', 'emptyMessage')}
            />
          ) : failure ? (
            <LoadFailed
              title={t('scheduledScreen', 'loadFailed')}
              message={failure}
              onRetry={() => void reload()}
            />
          ) : (
            <Waiting />
          )
        }
      />
      <EditScheduledDialog
        message={edited}
        onClose={() => {
          setEdited(null);
          // Also after a change that came too late.
          void reload();
        }}
      />
    </Screen>
  );
}

const styles = StyleSheet.create({
  list: {
    flexGrow: 1,
    width: '100%',
    maxWidth: layout.contentMaxWidth,
    alignSelf: 'center',
    gap: spacing.md,
    padding: layout.screenGutter,
  },
});
