import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { clipboard } from '../../../platform/clipboard';
import { showAlert } from '../../../store/dialogs';
import { writtenText } from './writtenText';

export async function copyText(message: Message): Promise<void> {
  const text = writtenText(message);
  if (!text) showAlert(t('chat', 'nothingToCopy'), t('chat', 'noTextToCopy'));
  else await clipboard.writeTextAsync(text);
}
