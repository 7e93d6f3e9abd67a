import { t } from '../../../i18n';
import { useAuthStore } from '../../../services/authStore';
import { showAlert } from '../../../store/dialogs';
import {
  getGroupMembers,
  useGroupMembersStore,
} from '../../../sync/groupMembers';
import { findByUsername } from '../../people/contactsService';
import { openScreen } from '../openConversation';

/** The search for people leaves out whoever blocked the one who asks. */
async function findPerson(
  username: string,
  conversationId: string,
): Promise<string | null> {
  const members =
    useGroupMembersStore.getState()[conversationId] ??
    (await getGroupMembers(conversationId).catch(() => []));
  const member = members.find(
    (person) => person.username.toLowerCase() === username,
  );
  if (member) return member.userId;
  return (await findByUsername(username))?.id ?? null;
}

/** Shows whom a text mentions, by their username in small letters. */
export async function openMention(
  username: string,
  conversationId: string,
): Promise<void> {
  if (useAuthStore.getState().profile?.username.toLowerCase() === username)
    return openScreen('profile', {});
  try {
    const id = await findPerson(username, conversationId);
    if (id) openScreen('contact/[id]', { id });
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
