import { t } from '../../../i18n';
import type { SharedFile } from '../../../platform/sharedContent.types';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import {
  pickWhatsAppExportFile,
  whatsAppExportSteps,
} from '../../import/chatImport';

/** How to export a chat, and where to choose what came of it. */
export function explainMove(
  who: string,
  onChosen: (exported: SharedFile) => void,
): void {
  async function choose(): Promise<void> {
    try {
      const chosen = await pickWhatsAppExportFile();
      if (chosen) onChosen(chosen);
    } catch (error) {
      console.warn('[Conversation] Could not pick an exported chat:', error);
      showToast(t('chat', 'openFileFailed'), 'error');
    }
  }
  showAlert(
    t('chatMenu', 'moveFromWhatsApp'),
    `${whatsAppExportSteps(who)}\n\n${t('chat', 'oldMessagesAppear')}`,
    [
      { text: t('callSheet', 'close'), style: 'cancel' },
      { text: t('chat', 'chooseFile'), onPress: () => void choose() },
    ],
    { isText: true },
  );
}
