import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { locationFromMessage } from '../../../media/locationService';
import { clipboard } from '../../../platform/clipboard';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import { writtenText } from '../text/writtenText';

const textOf = (message: Message): string =>
  message.messageType === 'location'
    ? (locationFromMessage(message.content)?.label ?? t('preview', 'location'))
    : writtenText(message);

export async function copyText(message: Message): Promise<void> {
  const text = textOf(message);
  if (!text) showAlert(t('chat', 'nothingToCopy'), t('chat', 'noTextToCopy'));
  else await clipboard.writeTextAsync(text);
}

/** All that can be done with a message that came from another application. */
export async function copyImportedText({ content }: Message): Promise<void> {
  if (content && (await clipboard.writeTextAsync(content)))
    showToast(t('chat', 'copied'), 'success');
}
