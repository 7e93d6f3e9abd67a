import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import type { PlainKey } from '../../../i18n/types';
import { type AlertButton, showAlert } from '../../../store/dialogs';
import { isWaiting } from '../../../sync/messageOrder';
import { deleteForEveryone, deleteForMe } from '../sending/changeMessage';
import { silence } from '../voice/voicePlayer';

function explanation(
  message: Message,
  { isOwn, hasHistory }: { isOwn: boolean; hasHistory: boolean },
): PlainKey<'chat'> {
  if (!hasHistory) return isOwn ? 'deleteChoose' : 'deleteLocalOnly';
  if (!isOwn) return 'deleteMovedLocalOnly';
  return isWaiting(message) ? 'deleteMovedUnsent' : 'deleteMovedChoose';
}

/** Asks for whom a message goes, as far as there is a choice. */
export function confirmDelete(
  message: Message,
  {
    isOwn,
    hasHistory,
    onDone,
  }: {
    isOwn: boolean;
    /** Old messages came with it, which nobody sees by looking at it. */
    hasHistory: boolean;
    onDone: () => void;
  },
): void {
  function finish(): void {
    silence(message.id);
    onDone();
  }
  const run = (remove: (message: Message) => Promise<void>) => () =>
    remove(message).then(finish, (error: unknown) => {
      console.warn('[Conversation] Delete failed:', error);
      showAlert(t('chat', 'deleteFailed'), t('chat', 'deleteEveryoneFailed'));
    });
  const forMe: AlertButton = {
    text: t('messageActions', 'deleteForMe'),
    onPress: run(deleteForMe),
  };
  showAlert(
    t('chat', 'deleteQuestion'),
    t('chat', explanation(message, { isOwn, hasHistory })),
    [
      { text: t('common', 'cancel'), style: 'cancel' },
      ...(isOwn
        ? [
            forMe,
            {
              text: t('chat', 'deleteForEveryone'),
              style: 'destructive' as const,
              onPress: run(deleteForEveryone),
            },
          ]
        : [{ ...forMe, style: 'destructive' as const }]),
    ],
  );
}
