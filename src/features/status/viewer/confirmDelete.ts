import { t } from '../../../i18n';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import { reasonOf } from '../../../utils/reasonOf';
import type { Status } from '../status';
import { deleteStatus } from '../statusAnswers';

type Asking = {
  onDeleted: () => void;
  /** Whatever became of it. */
  onAnswered: () => void;
};

export function confirmDelete(
  status: Status,
  { onDeleted, onAnswered }: Asking,
): void {
  async function goAhead(): Promise<void> {
    try {
      await deleteStatus(status);
      onDeleted();
    } catch (error) {
      showToast(reasonOf(error, t('statusViewer', 'deleteFailed')), 'error');
    } finally {
      onAnswered();
    }
  }
  showAlert(t('statusViewer', 'deleteQuestion'), undefined, [
    { text: t('common', 'cancel'), style: 'cancel', onPress: onAnswered },
    {
      text: t('chatList', 'delete'),
      style: 'destructive',
      onPress: () => void goAhead(),
    },
  ]);
}
