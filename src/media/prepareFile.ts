import type { PreparedFile, QueuedFile } from '../database/dao/uploadQueueDao';
import { persistOutgoingFile } from './mediaFolder';
import {
  generateVideoThumbnail,
  PREVIEW_MAX_CHARS,
  processImage,
} from './processMedia';

/**
 * A picked file as it is to be sent. It lies in the media folder before and
 * after; another file is another name, so that either is whole.
 */
export async function prepareFile(file: QueuedFile): Promise<PreparedFile> {
  const { localUri, preparation, messageType } = file;
  if (preparation === 'video') {
    const { thumbnail } = file;
    return thumbnail !== null && thumbnail.length <= PREVIEW_MAX_CHARS
      ? file
      : { ...file, thumbnail: await generateVideoThumbnail(localUri) };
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
    // Nobody sees anything of a photo that opens once.
    thumbnail: messageType === 'view_once_image' ? null : photo.thumbnailBase64,
  };
}
