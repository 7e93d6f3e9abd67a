import type { Attachment } from '../database/records';
import { files } from '../platform/files';
import {
  ACTIVE_SLOT,
  scopedFileName,
  type SlotId,
} from '../services/accountSlots';

export const mediaFolderOf = (slot: SlotId) =>
  `${files.documentsFolder}${scopedFileName('wendral-media', slot)}/`;

/** Every file that this account sends or has fetched lies here, readable. */
export const MEDIA_FOLDER = mediaFolderOf(ACTIVE_SLOT);

/** With its dot; empty when the name has none that a file could have. */
export const extensionOf = (path: string): string =>
  /\.\w{1,10}$/.exec(path)?.[0] ?? '';

export const cacheFileFor = ({
  id,
  storagePath,
}: Pick<Attachment, 'id' | 'storagePath'>): string =>
  MEDIA_FOLDER + id + extensionOf(storagePath);

/** Names of what was kept since the application began. */
const picked = new Set<string>();

/** Made for this application, while the photo library's own files aren't. */
const isOwnCopy = (uri: string) =>
  uri.startsWith(files.cacheFolder) || uri.startsWith('blob:');

/**
 * Takes away a picked or edited file that is no longer needed; copies would
 * outlive the account. One in the photo library stays there.
 */
export async function discardPicked(uri: string): Promise<void> {
  if (isOwnCopy(uri)) await files.removeAsync(uri).catch(() => undefined);
}

/** Whether it is still there when the application has ended and begun again. */
export const outlivesApplication = (uri: string): boolean =>
  !uri.startsWith('blob:');

/**
 * Keeps a picked file before anything of it is sent. Returns where it lies now,
 * which is never a part of it.
 */
export async function persistOutgoingFile(
  uri: string,
  name: string,
): Promise<string> {
  if (uri.startsWith(MEDIA_FOLDER)) return uri;
  picked.add(name);
  const own = isOwnCopy(uri) ? uri : files.cacheFolder + name;
  if (own !== uri) await files.copyAsync(uri, own);
  await files.moveAsync(own, MEDIA_FOLDER + name);
  return MEDIA_FOLDER + name;
}

/** One that the application had kept when it ended, and that is still to be sent. */
export const noteAsPicked = (uri: string): void =>
  void picked.add(uri.slice(uri.lastIndexOf('/') + 1));

/** No message may name such a file yet. */
export const wasPickedNow = (name: string): boolean => picked.has(name);

export const removeMediaOfSlot = (slot: SlotId): Promise<void> =>
  files.removeAsync(mediaFolderOf(slot));
