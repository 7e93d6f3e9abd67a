import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { clipboard } from '../../../platform/clipboard';
import {
  showAlert,
  showFailure,
  showPassingAlert,
} from '../../../store/dialogs';
import { ensureAiConsent } from '../../ai/aiConsent';
import { translateText } from '../../ai/aiService';
import { writtenText } from '../text/writtenText';

/** Shows a text in the language of the phone. */
export async function translateMessage(message: Message): Promise<void> {
  const title = t('chat', 'translation');
  let isWanted = true;
  let endWaiting = () => {};
  try {
    // Its question couldn't be seen behind another dialog.
    await ensureAiConsent();
    endWaiting = showPassingAlert(
      title,
      undefined,
      [
        {
          text: t('common', 'cancel'),
          style: 'cancel',
          onPress: () => {
            isWanted = false;
          },
        },
      ],
      { isWaiting: true },
    );
    const translated = await translateText(writtenText(message));
    endWaiting();
    if (!isWanted) return;
    showAlert(
      title,
      translated,
      [
        {
          text: t('messageActions', 'copy'),
          onPress: () => void clipboard.writeTextAsync(translated),
        },
        { text: t('chat', 'ok'), style: 'cancel' },
      ],
      { isText: true },
    );
  } catch (error) {
    endWaiting();
    if (isWanted) showFailure(t('chat', 'translateFailed'), error);
  }
}
