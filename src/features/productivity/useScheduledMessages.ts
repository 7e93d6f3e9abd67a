import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useState } from 'react';

import { useStableCallback } from '../../components/useStableCallback';
import { t } from '../../i18n';
import { onChatsChanged } from '../../services/chatChanges';
import { useMayNameChat } from '../../services/chatLock';
import { showAlert } from '../../store/dialogs';
import { onBackOnline } from '../../store/networkStore';
import { coalesced } from '../../utils/coalesced';
import { reasonOf } from '../../utils/reasonOf';
import {
  listScheduledMessages,
  type ScheduledMessage,
} from './scheduledMessages';

/**
 * Null until the server has said it; `failure`: why it can't now. Texts for locked
 * chats are among them only while those are open.
 */
export function useScheduledMessages() {
  const [read, setRead] = useState<ScheduledMessage[] | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const tell = useStableCallback((error: unknown) => {
    console.warn('[Scheduled] Could not read the messages:', error);
    const reason = reasonOf(error, t('contactInfo', 'tryAgain'));
    setFailure(reason);
    // Else it stands in place of the list.
    if (read) showAlert(t('scheduledScreen', 'loadFailed'), reason);
  });
  const [readAll] = useState(() =>
    coalesced(async () => {
      setRead(await listScheduledMessages());
      setFailure(null);
    }),
  );
  const reload = useCallback(() => readAll().catch(tell), [readAll, tell]);
  const followSending = useStableCallback((chats: string[]) => {
    const mayHaveLeft = ({ conversationId, ...message }: ScheduledMessage) =>
      chats.includes(conversationId) &&
      message.state !== 'failed' &&
      Date.parse(message.sendAt) <= Date.now();
    if (read?.some(mayHaveLeft)) void reload();
  });
  useFocusEffect(
    useCallback(() => {
      void reload();
      const stops = [
        onBackOnline(() => void reload()),
        onChatsChanged(followSending),
      ];
      return () => stops.forEach((stop) => stop());
    }, [reload, followSending]),
  );
  const mayName = useMayNameChat();
  const isShown = ({ conversationId }: ScheduledMessage) =>
    mayName(conversationId);
  return {
    messages: read?.filter(isShown) ?? null,
    isShown,
    failure,
    reload,
  };
}
