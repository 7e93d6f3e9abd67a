import { files } from '../../../../platform/files';
import type { PickedMedia } from '../../../../platform/imagePicker.types';
import { photoLibrary } from '../../../../platform/photoLibrary';
import type { LibraryItem } from '../../../../platform/photoLibrary.types';

const TYPES: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
  heic: 'image/heic',
  heif: 'image/heif',
  gif: 'image/gif',
  mp4: 'video/mp4',
  mov: 'video/quicktime',
  '3gp': 'video/3gpp',
  mkv: 'video/x-matroska',
  webm: 'video/webm',
};

export function mimeFor(filename: string, isVideo: boolean): string {
  const extension = filename.split('.').at(-1)?.toLowerCase() ?? '';
  return TYPES[extension] ?? (isVideo ? 'video/mp4' : 'image/jpeg');
}

/** The chosen item as every picker answers it. */
export async function pickedFromAsset(item: LibraryItem): Promise<PickedMedia> {
  const isVideo = item.mediaType === 'video';
  const uri = await photoLibrary.fileAsync(item).catch(() => item.uri);
  const info = await files.infoAsync(uri).catch(() => null);
  return {
    uri,
    kind: isVideo ? 'video' : 'image',
    width: item.width || null,
    height: item.height || null,
    durationMs: isVideo ? Math.round(item.duration * 1000) : null,
    byteSize: info?.size ?? 0,
    mimeType: mimeFor(item.filename, isVideo),
    thumbnail: await photoLibrary.thumbnailAsync(item).catch(() => null),
  };
}
