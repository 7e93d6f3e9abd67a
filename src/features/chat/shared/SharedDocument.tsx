import { memo } from 'react';

import type { SharedFile } from '../../../database/dao/attachmentsDao';
import { useTranslation } from '../../../i18n';
import { getAttachmentOfMessage } from '../../../media/attachmentStore';
import { sanitizeFileName } from '../../../media/fileNames';
import { leftToRight } from '../../../utils/leftToRight';
import { documentType } from '../bubbles/documentType';
import { openViewer } from '../viewer/openViewer';
import { SharedRow } from './SharedRow';

type Props = { file: SharedFile; withType: boolean };

export const SharedDocument = memo(function SharedDocument({
  file,
  withType,
}: Props) {
  const { t } = useTranslation();
  const { fileName, mimeType, byteSize, messageId } = file;
  const { icon, color } = documentType(fileName);
  const size = `${Math.max(1, Math.round(byteSize / 1024))} KB`;

  async function open() {
    const whole = await getAttachmentOfMessage(messageId);
    if (whole) openViewer(whole);
  }
  return (
    <SharedRow
      icon={icon}
      color={color}
      title={
        (fileName && sanitizeFileName(fileName)) || t('preview', 'document')
      }
      detail={leftToRight(withType ? `${mimeType} · ${size}` : size)}
      end="chevron-forward"
      onPress={() => void open()}
    />
  );
});
