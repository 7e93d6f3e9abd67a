import { t } from '../../../i18n';
import { showAlert } from '../../../store/dialogs';

/**
 * Says what is about to be changed in somebody's words, and leaves the choice
 * to them. Closing the notice keeps what was typed.
 */
export const askAboutRewrite = (choice: {
  onAccept: () => void;
  onKeep: () => void;
}): void =>
  showAlert(t('chat', 'palestineTitle'), t('chat', 'palestineBody'), [
    {
      text: t('chat', 'keepAsTyped'),
      style: 'cancel',
      onPress: choice.onKeep,
    },
    { text: t('chat', 'ok'), onPress: choice.onAccept },
  ]);
