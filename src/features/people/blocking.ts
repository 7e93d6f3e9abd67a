import { t } from '../../i18n';
import { askFirst, showAlert } from '../../store/dialogs';
import { showToast } from '../../store/toasts';
import { reasonOf } from '../../utils/reasonOf';
import { blockUser, unblockUser } from './blockService';

type Person = { id: string; name: string };

export function askToBlock({ id, name }: Person): void {
  async function block(): Promise<void> {
    try {
      await blockUser(id);
      showToast(t('contactInfo', 'blocked', { name }));
    } catch (error) {
      showAlert(
        t('contactInfo', 'couldNotBlock'),
        reasonOf(error, t('contactInfo', 'tryAgain')),
      );
    }
  }
  askFirst({
    title: t('contactInfo', 'blockQuestion', { name }),
    body: t('contactInfo', 'blockBody'),
    yes: t('contactInfo', 'block'),
    onYes: () => void block(),
  });
}

export async function unblock({ id, name }: Person): Promise<void> {
  try {
    await unblockUser(id);
    showToast(t('contactInfo', 'unblocked', { name }));
  } catch (error) {
    showAlert(
      t('contactInfo', 'couldNotUnblock'),
      reasonOf(error, t('contactInfo', 'tryAgain')),
    );
  }
}
