import type { OutgoingFile } from '../database/dao/uploadQueueDao';
import { files } from '../platform/files';
import {
  extensionOf,
  MEDIA_FOLDER,
  noteAsPicked,
  persistOutgoingFile,
} from './mediaFolder';

function endingOf({ fileName, localUri, preparation }: OutgoingFile): string {
  if (fileName !== null) return extensionOf(fileName);
  return extensionOf(localUri) || (preparation === 'video' ? '.mp4' : '.jpg');
}

const nameOf = (clientMessageId: string, file: OutgoingFile) =>
  clientMessageId + endingOf(file);

/** The file of a new message as it lies on this phone from now on. */
export async function keepFile(
  clientMessageId: string,
  file: OutgoingFile,
): Promise<OutgoingFile> {
  const localUri = await persistOutgoingFile(
    file.localUri,
    nameOf(clientMessageId, file),
  );
  const info = await files.infoAsync(localUri);
  return { ...file, localUri, byteSize: info?.size ?? file.byteSize };
}

/**
 * The same when the application ended in the middle of it. What can't be had any
 * more gets a place where nothing lies, so that its message isn't sent and says
 * so.
 */
export async function keepFileAfterAll(
  clientMessageId: string,
  file: OutgoingFile,
): Promise<OutgoingFile> {
  const localUri = file.localUri.startsWith(MEDIA_FOLDER)
    ? file.localUri
    : MEDIA_FOLDER + nameOf(clientMessageId, file);
  noteAsPicked(localUri);
  const kept = { ...file, localUri };
  const isHere = (await files.infoAsync(localUri)) !== null;
  return keepFile(clientMessageId, isHere ? kept : file).catch(
    (error: unknown) => {
      console.warn('[media] A picked file is gone:', error);
      return kept;
    },
  );
}
