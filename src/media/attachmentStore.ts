import { SessionKeyService } from '../crypto/SessionKeyService';
import { isSealedThumbnail, openThumbnail } from '../crypto/thumbnails';
import {
  readAttachment,
  readAttachmentsOfMessages,
  readViewerMedia,
  storeOpenedThumbnail,
} from '../database/dao/attachmentsDao';
import type { Attachment, Message } from '../database/records';
import { files } from '../platform/files';

/** With its preview as it is seen; none while the key for it is missing. */
async function withOpenThumbnail(attachment: Attachment): Promise<Attachment> {
  const { id, conversationId, keyEpoch, thumbnail: sealed } = attachment;
  if (!isSealedThumbnail(sealed)) return attachment;
  const key =
    keyEpoch === null
      ? null
      : await SessionKeyService.getLocalSessionKey(conversationId, keyEpoch);
  const opened = key && (await openThumbnail(key, sealed));
  if (opened) await storeOpenedThumbnail(id, { sealed, opened });
  return { ...attachment, thumbnail: opened };
}

/** A file that is missing after all is found out when it is asked for. */
async function readyToDraw({ localUri }: Attachment): Promise<void> {
  if (localUri !== null)
    await files.viewAddressAsync(localUri).catch(() => undefined);
}

const withOpenThumbnails = (attachments: Attachment[]) =>
  Promise.all(attachments.map(withOpenThumbnail));

/**
 * By client message id, which an own message keeps when the server gives it
 * another. Messages without a file are absent. What is here can be drawn at once.
 */
export async function getAttachmentsForMessages(
  messages: Pick<Message, 'id' | 'clientMessageId' | 'messageType'>[],
): Promise<Map<string, Attachment>> {
  const clientIds = new Map(
    messages
      .filter(({ messageType }) => !NEVER_WITH_FILE.includes(messageType))
      .map(({ id, clientMessageId }) => [id, clientMessageId]),
  );
  if (clientIds.size === 0) return new Map();
  const attachments = await withOpenThumbnails(
    await readAttachmentsOfMessages([...clientIds.keys()]),
  );
  await Promise.all(attachments.map(readyToDraw));
  return new Map(
    attachments.map((attachment) => [
      clientIds.get(attachment.messageId) ?? attachment.messageId,
      attachment,
    ]),
  );
}

const NEVER_WITH_FILE: Message['messageType'][] = ['text', 'system'];

export async function getAttachmentById(
  id: string,
): Promise<Attachment | null> {
  const attachment = await readAttachment(id);
  return attachment && withOpenThumbnail(attachment);
}

export const getConversationViewerMedia = async (conversationId: string) =>
  withOpenThumbnails(await readViewerMedia(conversationId));
