import { SessionKeyService } from '../crypto/SessionKeyService';
import { isSealedThumbnail, openThumbnail } from '../crypto/thumbnails';
import {
  readAttachment,
  readAttachmentsOfMessages,
  storeOpenedThumbnail,
} from '../database/dao/attachmentsDao';
import { kindOf } from '../database/messageKinds';
import type { Attachment, Message } from '../database/records';
import { batched } from '../utils/batched';
import { isPreview } from '../utils/isPreview';
import { sanitizeFileName } from './fileNames';
import { openDrawnAddress } from './undrawn';

/** Null while the key for it is missing. */
async function openPreview(attachment: Attachment): Promise<string | null> {
  const { id, conversationId, keyEpoch, thumbnail: sealed } = attachment;
  if (!isSealedThumbnail(sealed)) return sealed;
  const key =
    keyEpoch === null
      ? null
      : await SessionKeyService.getLocalSessionKey(conversationId, keyEpoch);
  const opened = key && (await openThumbnail(key, sealed));
  if (opened && !isPreview(opened)) return null;
  // Nobody waits for it to be written: much else may be on its way there.
  if (opened)
    storeOpenedThumbnail(id, { sealed, opened }).catch(() => undefined);
  return opened;
}

const asShown = async (attachment: Attachment): Promise<Attachment> => ({
  ...attachment,
  thumbnail: await openPreview(attachment),
  fileName: attachment.fileName && sanitizeFileName(attachment.fileName),
});

/** A file that is missing after all is found out when it is asked for. */
async function readyToDraw({ localUri }: Attachment): Promise<void> {
  if (localUri !== null)
    await openDrawnAddress(localUri).catch(() => undefined);
}

const allAsShown = (attachments: Attachment[]) =>
  Promise.all(attachments.map(asShown));

/**
 * By client message id, which an own message keeps when the server gives it
 * another. Messages without a file are absent.
 */
export async function getAttachmentsForMessages(
  messages: Pick<Message, 'id' | 'clientMessageId' | 'messageType'>[],
): Promise<Map<string, Attachment>> {
  const clientIds = new Map(
    messages
      .filter(({ messageType }) => kindOf(messageType).file !== null)
      .map(({ id, clientMessageId }) => [id, clientMessageId]),
  );
  if (clientIds.size === 0) return new Map();
  const attachments = await allAsShown(
    await readAttachmentsOfMessages([...clientIds.keys()]),
  );
  const byMessage = new Map(attachments.map((file) => [file.messageId, file]));
  const inOrder = [...clientIds].flatMap(([id, clientId]) => {
    const file = byMessage.get(id);
    return file ? [[clientId, file] as const] : [];
  });
  // Nobody waits for it: a chat that is read ahead has it when it opens, and
  // another one opens with its previews.
  for (const [, file] of inOrder.slice(0, SEEN_FIRST)) void readyToDraw(file);
  return new Map(inOrder);
}

/** As many as a screen shows. */
const SEEN_FIRST = 5;

/** For lists that draw themselves row by row: those of one go are read together. */
export const getAttachmentOfMessage = batched(async (messageIds) => {
  const files = await allAsShown(await readAttachmentsOfMessages(messageIds));
  return new Map(files.map((file) => [file.messageId, file]));
});

export async function getAttachmentById(
  id: string,
): Promise<Attachment | null> {
  const attachment = await readAttachment(id);
  return attachment && asShown(attachment);
}
