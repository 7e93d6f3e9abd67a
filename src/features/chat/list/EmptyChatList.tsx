import { useRouter } from 'expo-router';
import { useEffect, useState } from 'react';

import { Button } from '../../../components/Button';
import { LoadFailed } from '../../../components/LoadFailed';
import { StateView } from '../../../components/StateView';
import { useTranslation } from '../../../i18n';
import { useAuthStore } from '../../../services/authStore';
import { openWithoutLockList } from '../../../services/chatLock';
import { useAppLockState } from '../../../store/appLockState';
import { syncFromServer, useChatListStore } from './chatListStore';
import { useListViewStore } from './listView';

/** Says why no chat is shown. */
export function EmptyChatList() {
  const { t } = useTranslation();
  const router = useRouter();
  const { query, filter, isFolderOpen } = useListViewStore();
  const firstCatchUp = useChatListStore((state) => state.firstCatchUp);
  const userId = useAuthStore((state) => state.session?.user.id);
  if (query !== '')
    return (
      <StateView
        icon="chatbubbles-outline"
        title={t('chats', 'noMatchTitle')}
        message={t('chats', 'noMatchMessage', { query: query.trim() })}
      />
    );
  if (isFolderOpen || filter !== 'all')
    return (
      <StateView
        icon="chatbubbles-outline"
        title={t('chats', 'emptyFilterTitle')}
        message={t('chats', 'emptyFilterMessage')}
      />
    );
  if (firstCatchUp === 'running') return <LoadingChatList />;
  if (firstCatchUp === 'failed')
    return (
      <LoadFailed
        title={t('people', 'serverUnreachable')}
        message={t('chat', 'checkConnection')}
        onRetry={() => userId && void syncFromServer(userId)}
      />
    );
  return (
    <StateView
      icon="chatbubbles-outline"
      title={t('chats', 'emptyTitle')}
      message={t('chats', 'emptyMessage')}
      action={
        <Button
          icon="people-outline"
          label={t('chats', 'emptyAction')}
          onPress={() => router.push('/directory')}
        />
      }
    />
  );
}

const PATIENCE_MS = 600;

/** A quick answer shows no sign of waiting. */
export function LoadingChatList() {
  const { t } = useTranslation();
  const [isSlow, setIsSlow] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsSlow(true), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  return isSlow ? (
    <StateView loading title={t('chats', 'loadingTitle')} />
  ) : null;
}

/** In place of the list while nobody can tell which chats are locked. */
export function UnreadableLocks() {
  const { t } = useTranslation();
  // The phone's own question would stand above the application's lock.
  const mayAsk = !useAppLockState(({ locked }) => locked);
  useEffect(() => {
    if (mayAsk) void openWithoutLockList();
  }, [mayAsk]);
  return (
    <StateView
      icon="lock-closed"
      title={t('chatList', 'locksUnreadable')}
      action={
        <Button
          label={t('chatList', 'unlockAll')}
          onPress={() => void openWithoutLockList()}
        />
      }
    />
  );
}
