import { t } from '../../../i18n';
import { showAlert } from '../../../store/dialogs';
import { toggleReaction } from '../../../sync/reactions';
import { reasonOf } from '../../../utils/reasonOf';
import type { OpenChat } from '../openChat/openChat';

/**
 * Adds a reaction or takes it back. One that doesn't reach the server goes
 * again, and a dialog says so: a toast would be under the sheet of reactions.
 */
export function reactTo(
  { id, ownUserId }: OpenChat,
  messageId: string,
  emoji: string,
): void {
  toggleReaction(messageId, id, ownUserId, emoji).catch((error: unknown) => {
    console.warn('[Conversation] Reaction failed:', error);
    showAlert(
      t('chat', 'reactionFailed'),
      reasonOf(error, t('chat', 'checkConnection')),
    );
  });
}
