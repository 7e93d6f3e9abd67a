import type { PreparedFile, QueuedFile } from '../database/dao/uploadQueueDao';
import { persistOutgoingFile } from './mediaFolder';
import {
  generateThumbnail,
  PREVIEW_MAX_CHARS,
  processImage,
} from './processMedia';

/**
 * A picked file as it is to be sent. It lies in the media folder before and
 * after; another file is another name, so that either is whole.
 */
export async function prepareFile(file: QueuedFile): Promise<PreparedFile> {
  const { localUri, preparation, messageType, thumbnail } = file;
  // Nobody sees anything of a photo that opens once.
  const isUnseen = messageType === 'view_once_image';
  if (preparation === 'video' || preparation === 'final_photo') {
    const kind = preparation === 'video' ? 'video' : 'image';
    const isReady =
      isUnseen || (thumbnail !== null && thumbnail.length <= PREVIEW_MAX_CHARS);
    return isReady
      ? file
      : {
          ...file,
          thumbnail: await generateThumbnail({ uri: localUri, kind }),
        };
  }
  const picture = { ...file, uri: localUri };
  const photo = await processImage(picture, { hd: preparation === 'photo_hd' });
  if (photo.uri === localUri) return file;
  return {
    localUri: await persistOutgoingFile(
      photo.uri,
      `${file.clientMessageId}-sent.jpg`,
    ),
    mimeType: 'image/jpeg',
    byteSize: photo.byteSize,
    width: photo.width,
    height: photo.height,
    thumbnail: isUnseen ? null : photo.thumbnailBase64,
  };
}
