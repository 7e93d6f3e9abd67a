import { memo } from 'react';

import type { SharedFile } from '../../../database/dao/attachmentsDao';
import { useTranslation } from '../../../i18n';
import { getAttachmentOfMessage } from '../../../media/attachmentStore';
import { sanitizeFileName } from '../../../media/fileNames';
import { isHistoryFile } from '../../../media/historyBundle';
import { openConversation } from '../../../services/openConversation';
import { leftToRight } from '../../../utils/leftToRight';
import { documentType } from '../bubbles/documentType';
import { openViewer } from '../bubbles/openViewer';
import { SharedRow } from './SharedRow';

type Props = { file: SharedFile; withType: boolean };

export const SharedDocument = memo(function SharedDocument({
  file,
  withType,
}: Props) {
  const { t } = useTranslation();
  const { fileName, mimeType, byteSize, messageId } = file;
  const { icon, color } = documentType(fileName);
  const isMovedChat = isHistoryFile(fileName);
  const size = `${Math.max(1, Math.round(byteSize / 1024))} KB`;

  async function open() {
    const whole = await getAttachmentOfMessage(messageId);
    if (!whole) return;
    if (!isMovedChat) return openViewer(whole);
    // There is nothing to read in it: the chat shows what it has brought.
    openConversation({
      id: whole.conversationId,
      focusMessageId: messageId,
    });
  }
  return (
    <SharedRow
      icon={icon}
      color={color}
      title={
        isMovedChat
          ? t('bubble', 'movedTitle')
          : (fileName && sanitizeFileName(fileName)) || t('preview', 'document')
      }
      detail={leftToRight(
        withType && !isMovedChat ? `${mimeType} · ${size}` : size,
      )}
      end="chevron-forward"
      onPress={() => void open()}
    />
  );
});
