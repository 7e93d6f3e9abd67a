import { t } from '../../../i18n';
import { showToast } from '../../../store/toasts';
import { listContacts } from '../../people/contactsService';
import { useStatusPrivacyStore } from './statusPrivacyStore';

/** Whoever shares with their contacts may have none yet. */
export async function tellIfUnseen(): Promise<void> {
  const { audience } = useStatusPrivacyStore.getState();
  if (audience !== 'everyone' && audience !== 'except') return;
  // Without an answer there is nothing to tell.
  const contacts = await listContacts().catch(() => null);
  if (contacts && !contacts.some(({ saved }) => saved))
    showToast(t('statusPrivacy', 'unseen'));
}
