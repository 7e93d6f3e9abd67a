import { t } from '../../../i18n';
import { discardPicked } from '../../../media/mediaFolder';
import { processImage } from '../../../media/processMedia';
import { digest } from '../../../platform/digest';
import { files } from '../../../platform/files';
import type { PickedMedia } from '../../../platform/imagePicker.types';
import { supabase } from '../../../services/supabase';

export const STATUS_BUCKET = 'status-media';
const MOST_BYTES = 30 * 1024 * 1024;

/** Its message is the text to show. */
export class StatusFileError extends Error {}

/** A photo or video as it is shared. */
export type StatusFile = {
  /** What the person picked. */
  readonly picked: string;
  readonly uri: string;
  readonly contentType: string;
  /** Another picture never takes the same one. */
  readonly path: string;
  isStored: boolean;
};

const FORMATS = {
  'image/jpeg': 'jpg',
  'video/mp4': 'mp4',
  'video/quicktime': 'mov',
};

function formatOf({ kind, uri }: PickedMedia): keyof typeof FORMATS {
  if (kind === 'image') return 'image/jpeg';
  return /\.mov$/i.test(uri) ? 'video/quicktime' : 'video/mp4';
}

export async function prepareStatusFile(
  media: PickedMedia,
  userId: string,
): Promise<StatusFile> {
  const contentType = formatOf(media);
  const file: StatusFile = {
    picked: media.uri,
    uri: media.kind === 'image' ? (await processImage(media)).uri : media.uri,
    contentType,
    path: `${userId}/${digest.randomUUID()}.${FORMATS[contentType]}`,
    isStored: false,
  };
  const found = await files.infoAsync(file.uri).catch(() => null);
  if (found && found.size <= MOST_BYTES) return file;
  await discardPrepared(file);
  throw new StatusFileError(t('updates', found ? 'tooLarge' : 'unreadable'));
}

/** What was picked belongs to the composer. */
export async function discardPrepared(file: StatusFile | null): Promise<void> {
  if (file && file.uri !== file.picked) await discardPicked(file.uri);
}

/** One that no status names. Where it fails, the server tidies up by itself. */
export async function removeStored(file: StatusFile | null): Promise<void> {
  if (file?.isStored)
    await supabase.storage.from(STATUS_BUCKET).remove([file.path]);
}
