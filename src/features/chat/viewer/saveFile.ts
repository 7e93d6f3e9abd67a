/*
 * Brings the file of a message out of the application. The attachment is looked up, fetched if
 * need be and given a name; then photos and videos go to the gallery, and anything else goes to
 * the share dialog. Each way ends by telling the person what came of it, except that a document
 * handed on successfully needs no word.
 */
import type { Attachment, Message } from '../../../database/records';
import { t } from '../../../i18n';
import { ensureAttachmentCached } from '../../../media/attachmentCache';
import { getAttachmentsForMessages } from '../../../media/attachmentStore';
import { extensionOf } from '../../../media/mediaFolder';
import { typeLabel } from '../../../messages/typeLabel';
import { handOver } from '../../../platform/handOver';
import type { GivenFile } from '../../../platform/handOver.types';
import { inOtherApp } from '../../../services/appLockHold';
import { ensureMediaLibraryPermission } from '../../../services/permissions';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import { formatDayAndTime } from '../../../utils/date';

/**
 * Decides between gallery and share dialog, and which text a failed download gets.
 */
export const isMedia = ({ mimeType }: Pick<Attachment, 'mimeType'>) =>
  /^(image|video)\//.test(mimeType);

/** A file under the name that its sender gave it. */
export const givenFile = (
  { fileName, mimeType }: Attachment,
  uri: string,
): GivenFile => ({
  uri,
  name: fileName || uri.slice(uri.lastIndexOf('/') + 1),
  mimeType,
});

/** Puts a photo or video among the phone's own. */
export async function saveMedia(
  file: GivenFile,
  texts: { saved: string; allowPhotos: string; failed?: string },
): Promise<void> {
  try {
    // Some phones ask for nothing: the permission is needed only when it fails.
    const isSaved = await handOver.toGalleryAsync(file).then(
      () => true,
      () => false,
    );
    // The first failure is swallowed, whatever its cause. Only the second try can reach the catch
    // below and be reported.
    if (!isSaved) {
      // A refusal ends here with its own alert, without the toast or the general failure.
      if (!(await ensureMediaLibraryPermission()))
        return showAlert(t('chat', 'permissionNeeded'), texts.allowPhotos);
      await handOver.toGalleryAsync(file);
    }
    showToast(texts.saved, 'success');
  } catch (error) {
    reportFailure(error, texts.failed);
  }
}

/**
 * Without a text of its own, undefined included, a failure gets the general one.
 */
function reportFailure(error: unknown, text = t('chat', 'saveWrong')): void {
  console.warn('[Conversation] Could not save a file:', error);
  showAlert(t('chat', 'saveFailed'), text);
}

/** The person chooses where it goes. */
async function saveDocument(file: GivenFile): Promise<void> {
  const title = t('chat', 'saveName', { name: file.name });
  try {
    if (!(await inOtherApp(() => handOver.shareAsync(file, title))))
      showAlert(t('chat', 'notSupported'), t('chat', 'savingUnsupported'));
  } catch (error) {
    reportFailure(error);
  }
}

/**
 * Goes into file names, where nameOf also turns the colons of the time into dots: 14:05 becomes
 * 14.05.
 */
const DAY = { year: 'numeric', month: 'short', day: 'numeric' } as const;

/** What it is and when it was sent, for a file without a name of its own. */
const nameOf = ({ messageType, createdAt }: Message, uri: string): string =>
  `${typeLabel(messageType)} ${formatDayAndTime(createdAt, DAY)}`.replace(
    /:/g,
    '.',
  ) + extensionOf(uri);

/** Keeps the file of a message outside the application. */
export async function saveFileOf(message: Message): Promise<void> {
  // The result is keyed by clientMessageId, not by the id of the attachment.
  const attachments = await getAttachmentsForMessages([message]);
  const attachment = attachments.get(message.clientMessageId);
  if (!attachment)
    return showAlert(t('chat', 'cannotSave'), t('chat', 'attachmentMissing'));
  // Null means that the file could not be had; nothing is saved then.
  const uri = await ensureAttachmentCached(attachment, { force: true });
  if (uri === null)
    return showAlert(
      t('chat', 'downloadFailed'),
      t(
        'chat',
        isMedia(attachment) ? 'pictureDownloadFailed' : 'fileDownloadFailed',
      ),
    );
  // Settled before givenFile, which would otherwise name the file after the last part of its uri.
  // An empty name counts as none.
  const fileName = attachment.fileName || nameOf(message, uri);
  const file = givenFile({ ...attachment, fileName }, uri);
  // No toast follows for a document, as the person still chooses its place in the dialog.
  if (!isMedia(attachment)) return saveDocument(file);
  await saveMedia(file, {
    saved: t('chat', 'pictureSaved'),
    allowPhotos: t('chat', 'allowPhotos'),
  });
}
