/*
 * Moves backup files between this phone and one storage bucket. Going up, a file that was not
 * newly stored still counts when one of the same name and size already lies there; coming down, it
 * is fetched through a link and must be answered with 200. Errors are thrown as they come, and
 * callers put them into words with serverReason.
 */
import { StorageApiError } from '@supabase/supabase-js';

import { t } from '../../i18n';
import { linkTo } from '../../media/fetchFile';
import { files } from '../../platform/files';
import type { TransferOptions } from '../../platform/files.types';
import { inReadersWords } from '../../services/serverWords';
import { uploadObject, UploadError } from '../../services/storedObjects';
import { supabase } from '../../services/supabase';

export const BACKUP_BUCKET = 'encrypted-backups';

/** Why the server didn't take or give something, for the person. */
export function serverReason(error: unknown): string {
  // A 403 from storage keeps its own message; a 503 falls through to the sentence about an
  // unreachable server.
  const isRefusal = error instanceof StorageApiError && error.status < 500;
  const said =
    error instanceof UploadError ? error.refusal : isRefusal && error.message;
  return said ? inReadersWords(said) : t('people', 'serverUnreachable');
}

export async function storeBackupObject(
  path: string,
  uri: string,
): Promise<void> {
  const place = { bucket: BACKUP_BUCKET, path };
  if (await uploadObject(place, uri, 'application/octet-stream')) return;
  // Splits at the last slash: u1/a.json gives the folder u1 and the name a.json.
  const [, folder, name] = /^(.*)\/(.*)$/.exec(path) ?? [];
  const { data, error } = await supabase.storage
    .from(BACKUP_BUCKET)
    .list(folder, { search: name });
  if (error) throw error;
  // The search can match longer names as well, so the exact one is picked.
  const stored = data.find((object) => object.name === name);
  const size = (await files.infoAsync(uri))?.size;
  if (stored?.metadata?.size !== size)
    throw new Error(`Another file lies at ${path}`);
}

/** Fails with `FileGoneError` when the server doesn't have it. */
export async function fetchBackupObject(
  path: string,
  uri: string,
  options?: Pick<TransferOptions, 'signal'>,
): Promise<void> {
  const link = await linkTo(BACKUP_BUCKET, path);
  const { status } = await files.downloadAsync(link, uri, options);
  if (status !== 200) throw new Error(`The server answered ${status}`);
}
