import { fileDigest } from '../crypto/fileDigest';
import { newFileNonce } from '../crypto/newNonce';
import { readAttachment } from '../database/dao/attachmentsDao';
import type { Attachment } from '../database/records';
import { cacheFileFor } from '../media/mediaFolder';
import { storeFile } from '../media/storeFile';
import { files } from '../platform/files';
import { RealtimeManager } from '../services/RealtimeManager';
import { supabase } from '../services/supabase';

const MOST_FILES = 50;

async function findLocalFile(attachment: Attachment): Promise<string | null> {
  for (const uri of [attachment.localUri, cacheFileFor(attachment)])
    if (uri !== null && (await files.infoAsync(uri))) return uri;
  return null;
}

/**
 * The file goes to a place of its own and is sealed anew: what somebody else has
 * put back, with whichever nonce, doesn't matter then.
 */
async function restore(id: string): Promise<void> {
  const attachment = await readAttachment(id);
  const uri = attachment && (await findLocalFile(attachment));
  if (!uri) return;
  const { data: place, error: refusal } = await supabase.rpc('place_for_file', {
    target_attachment: id,
  });
  if (refusal) throw new Error(refusal.message, { cause: refusal });
  // Somebody else was first.
  if (typeof place !== 'string') return;
  if ((await fileDigest(uri, attachment)) !== attachment.digest)
    throw new Error('This phone holds another file than the one that was sent');
  const cipherNonce =
    attachment.encryptionVersion === 0
      ? null
      : newFileNonce(attachment.cipherChunkBytes !== null);
  const form = { ...attachment, storagePath: place, cipherNonce };
  await storeFile(uri, form, { goesOn: false });
  const { error } = await supabase.rpc('restore_attachment_storage', {
    target_attachment: id,
    new_nonce: cipherNonce,
    new_path: place,
  });
  if (error) throw new Error(error.message, { cause: error });
}

const underWay = new Set<string>();

/** Puts files back on the server that it no longer has, as far as they are here. */
export async function restoreAttachments(ids: string[]): Promise<void> {
  for (const id of ids.slice(0, MOST_FILES)) {
    if (underWay.has(id)) continue;
    underWay.add(id);
    await restore(id).catch((error: unknown) =>
      console.warn(`[mediaRestore] Could not put ${id} back:`, error),
    );
    underWay.delete(id);
  }
}

/** The server asks when somebody needs a file; returns what ends it. */
export const startMediaRestoreListener = (): (() => void) =>
  RealtimeManager.subscribeToInboxEvent(
    'media_request',
    ({ attachment_ids: ids }) => {
      if (Array.isArray(ids)) void restoreAttachments(ids.map(String));
    },
  );
