import type { Attachment } from '../../../database/records';
import {
  ensureAttachmentCached,
  forgetCachedAttachment,
  peekAttachmentAddress,
} from '../../../media/attachmentCache';
import { getAttachmentsForMessages } from '../../../media/attachmentStore';
import { signedInUserId } from '../../../services/signedInUser';
import { getMessagesByIds } from '../../../sync/messageStore';
import {
  checkOpenedOnServer,
  hasOpenedHere,
  isViewOnce,
  recordOpened,
} from '../../../sync/viewOnce';

export type Refusal =
  'notAvailable' | 'alreadyOpened' | 'stillOnWay' | 'openFailed';

export type Opened =
  { attachment: Attachment; address: string } | { refusal: Refusal };

/**
 * Opens a photo for the only time. Until its file is here nothing is noted, so
 * that it can be tried again. `onFetch` gets the file that has to come first;
 * `isWanted` tells whether the person still waits.
 */
export async function openViewOnce(
  messageId: string,
  {
    onFetch,
    isWanted,
  }: {
    onFetch?: (attachmentId: string) => void;
    isWanted?: () => boolean;
  } = {},
): Promise<Opened | null> {
  const userId = signedInUserId();
  const message = (await getMessagesByIds([messageId])).get(messageId);
  const isForThisPerson =
    userId !== null &&
    message &&
    isViewOnce(message.messageType) &&
    message.senderId !== userId &&
    message.deletedAt === null;
  if (!isForThisPerson) return { refusal: 'notAvailable' };
  if (await hasOpenedHere(messageId)) return { refusal: 'alreadyOpened' };

  const attachments = await getAttachmentsForMessages([message]);
  const attachment = attachments.get(message.clientMessageId);
  if (!attachment?.storagePath) return { refusal: 'stillOnWay' };
  onFetch?.(attachment.id);
  const uri = await ensureAttachmentCached(attachment);
  if (isWanted && !isWanted()) return null;
  const address = uri === null ? null : peekAttachmentAddress(attachment);
  if (address === null)
    return {
      refusal: (await checkOpenedOnServer(messageId, userId))
        ? 'alreadyOpened'
        : 'openFailed',
    };
  if (await recordOpened(message)) return { attachment, address };
  await forgetCachedAttachment(attachment);
  return { refusal: 'alreadyOpened' };
}
