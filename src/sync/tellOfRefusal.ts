import { readPreviews } from '../database/dao/conversationPreviewsDao';
import { t } from '../i18n';
import { appState } from '../platform/appState';
import { isChatHidden } from '../services/lockedChats';
import { APP_NAME, postNotification } from '../services/notificationChannels';

type Refused = { conversationId: string; senderId: string };

async function nameOf({ conversationId, senderId }: Refused): Promise<string> {
  if (await isChatHidden(conversationId)) return APP_NAME;
  const now = new Date().toISOString();
  const [chat] = await readPreviews(senderId, now, { id: conversationId });
  return chat?.preview.title || APP_NAME;
}

/**
 * Whoever has the application open sees it in their chats. Who answered in a
 * notification, or has left since, would wait for a reply to what nobody got.
 */
export async function tellOfRefusal(refused: Refused): Promise<void> {
  if (appState.current() === 'active') return;
  const { conversationId, senderId } = refused;
  await postNotification({
    identifier: `not-sent-${conversationId}`,
    title: await nameOf(refused),
    body: t('chat', 'notSent'),
    data: { kind: 'message', conversationId, recipientId: senderId },
    channel: 'messages',
  });
}
