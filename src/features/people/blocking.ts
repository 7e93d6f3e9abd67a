import { t } from '../../i18n';
import { askFirst, showFailure } from '../../store/dialogs';
import { showToast } from '../../store/toasts';
import { blockUser, unblockUser } from './blockService';

type Person = { id: string; name: string };

export function askToBlock({ id, name }: Person): void {
  async function block(): Promise<void> {
    try {
      await blockUser(id);
      showToast(t('contactInfo', 'blocked', { name }));
    } catch (error) {
      showFailure(t('contactInfo', 'couldNotBlock'), error);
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
    showFailure(t('contactInfo', 'couldNotUnblock'), error);
  }
}
