import { t } from '../../../i18n';
import { useAuthStore } from '../../../services/authStore';
import {
  noteScreen,
  openContact,
  openScreen,
} from '../../../services/openConversation';
import { showAlert } from '../../../store/dialogs';
import { findMentioned } from './findMentioned';

/** Shows whom a text mentions, by their username in small letters. */
export async function openMention(
  username: string,
  conversationId: string,
): Promise<void> {
  if (useAuthStore.getState().profile?.username.toLowerCase() === username)
    return openScreen('profile', {});
  const isStillHere = noteScreen();
  try {
    const id = await findMentioned(username, conversationId);
    if (!isStillHere()) return;
    if (id) openContact(id);
    else
      showAlert(
        t('bubble', 'userNotFound'),
        t('bubble', 'noOneCalled', { username }),
      );
  } catch (error) {
    console.warn('[Conversation] Mention not found:', error);
    showAlert(t('bubble', 'profileFailed'), t('contactInfo', 'tryAgain'));
  }
}
