import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { locationFromMessage } from '../../../media/locationService';
import { clipboard } from '../../../platform/clipboard';
import { showAlert } from '../../../store/dialogs';
import { writtenText } from './writtenText';

const textOf = (message: Message): string =>
  message.messageType === 'location'
    ? (locationFromMessage(message.content)?.label ?? t('preview', 'location'))
    : writtenText(message);

export async function copyText(message: Message): Promise<void> {
  const text = textOf(message);
  if (!text) showAlert(t('chat', 'nothingToCopy'), t('chat', 'noTextToCopy'));
  else await clipboard.writeTextAsync(text);
}
