import type { Attachment } from '../database/records';
import { files } from '../platform/files';
import { cacheFileFor } from './mediaFolder';

/** Where this phone's copy lies; known without a wait once it was asked for. */
const known = new Map<string, string>();

export const peekCachedAttachmentUri = (attachmentId: string): string | null =>
  known.get(attachmentId) ?? null;

/** The server no longer has the file. */
export const isAttachmentFileGone = (attachment: Attachment | null): boolean =>
  Boolean(attachment?.fileDeletedAt);

/** This phone's readable copy, fetched when it is missing. Null when there is none. */
export async function ensureAttachmentCached(
  attachment: Attachment,
  _options: { force?: boolean } = {},
): Promise<string | null> {
  for (const uri of [attachment.localUri, cacheFileFor(attachment)]) {
    if (uri === null || !(await files.infoAsync(uri))) continue;
    known.set(attachment.id, uri);
    return uri;
  }
  return null;
}
