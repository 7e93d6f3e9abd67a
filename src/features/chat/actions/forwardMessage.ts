import type { OutgoingFile } from '../../../database/dao/uploadQueueDao';
import { kindOf } from '../../../database/messageKinds';
import type { Attachment, Message } from '../../../database/records';
import { t } from '../../../i18n';
import { ensureAttachmentCached } from '../../../media/attachmentCache';
import { getAttachmentsForMessages } from '../../../media/attachmentStore';
import { asPlainPlace } from '../../../media/locationService';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import { processQueueOnce } from '../../../sync/messageQueue';
import {
  insertOutgoingMediaMessage,
  insertOutgoingMessage,
} from '../../../sync/outgoingMessages';
import { writtenText } from '../text/writtenText';

type Target = { conversationId: string; senderId: string };

/** What was never sent may not have been made ready for that yet. */
const preparationOf = ({ storagePath, mimeType }: Attachment) => {
  if (storagePath !== '') return null;
  if (mimeType.startsWith('image/')) return 'photo';
  return mimeType.startsWith('video/') ? 'video' : null;
};

/** The new message refers to the same file. False when there is none. */
async function forwardFile(message: Message, target: Target): Promise<boolean> {
  const attachments = await getAttachmentsForMessages([message]);
  const attachment = attachments.get(message.clientMessageId);
  const localUri =
    attachment && (await ensureAttachmentCached(attachment, { force: true }));
  if (!localUri) {
    showAlert(
      t('chat', 'cannotForward'),
      t('chat', attachment ? 'notDownloadedYet' : 'attachmentMissing'),
    );
    return false;
  }
  const { storageBucket, mimeType, byteSize, durationMs, waveform } =
    attachment;
  const { width, height, thumbnail, fileName } = attachment;
  const { messageType } = message;
  const file: OutgoingFile = {
    ...{ storageBucket, mimeType, byteSize, durationMs, waveform },
    ...{ width, height, thumbnail, fileName, localUri },
    // A sticker keeps its size and what shines through it.
    preparation: messageType === 'sticker' ? null : preparationOf(attachment),
  };
  await insertOutgoingMediaMessage({ ...target, messageType }, file);
  return true;
}

/** GIFs and stickers that were found are only named in a message. */
const holdsAll = ({ messageType, content }: Message): boolean =>
  kindOf(messageType).file === null ||
  (messageType === 'sticker' && Boolean(content));

/** Sends what a message holds again, as this person's own, into another chat. */
export async function forwardMessage(
  message: Message,
  conversationId: string,
  senderId: string,
): Promise<void> {
  const target = { conversationId, senderId };
  try {
    const { messageType } = message;
    if (holdsAll(message))
      await insertOutgoingMessage({
        ...target,
        messageType,
        content:
          messageType === 'location'
            ? asPlainPlace(message.content)
            : writtenText(message),
      });
    else if (!(await forwardFile(message, target))) return;
    void processQueueOnce();
    showToast(t('chat', 'forwarded'), 'success');
  } catch (error) {
    console.warn('[Conversation] Forward failed:', error);
    showAlert(t('chat', 'forwardFailed'), t('chat', 'forwardWrong'));
  }
}
