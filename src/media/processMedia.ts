import { THUMBNAIL_MAX_CHARS } from '../crypto/thumbnails';
import { files } from '../platform/files';
import { imageEditor } from '../platform/imageEditor';
import type { PickedMedia } from '../platform/imagePicker.types';
import { photoPainter } from '../platform/photoPainter';
import { sodium } from '../platform/sodium';
import { videoFrames } from '../platform/videoFrames';

export type ProcessedImage = {
  uri: string;
  /** 0 when unknown. */
  width: number;
  height: number;
  byteSize: number;
  /** Standard Base64 of a small JPEG. */
  thumbnailBase64: string | null;
};

/** How a photo is sent. */
export const photoLimits = (hd: boolean) =>
  hd
    ? { longestSide: 4096, quality: 0.92 }
    : { longestSide: 1600, quality: 0.7 };

const PREVIEW_QUALITY = 0.5;
/** The second for what is so tall or so rich that the first is too much text. */
const PREVIEW_WIDTHS = [320, 160];
/** What sealing adds to a preview, generously. */
const SEAL_CHARS = 200;
/** Longer ones can't be sent. */
export const PREVIEW_MAX_CHARS = THUMBNAIL_MAX_CHARS - SEAL_CHARS;

const VIDEO_FRAME_MS = 1_000;

const NOTHING_DRAWN = {
  shown: { width: 1, height: 1 },
  strokes: [],
  labels: [],
};

/**
 * The photo as it is sent: a JPEG of a sensible size, without what its camera
 * noted about place and time. One that can't be read goes as it is.
 */
export async function processImage(
  picked: Pick<PickedMedia, 'uri' | 'width' | 'height' | 'byteSize'>,
  { hd = false } = {},
): Promise<ProcessedImage> {
  const limits = photoLimits(hd);
  try {
    const { width, height } =
      picked.width && picked.height
        ? { width: picked.width, height: picked.height }
        : await imageEditor.sizeAsync(picked.uri);
    // Few phones could hold the largest whole, and nobody would draw them.
    const sent =
      Math.max(width, height) > limits.longestSide
        ? await photoPainter.paintAsync(
            { uri: picked.uri, quarterTurns: 0 },
            NOTHING_DRAWN,
            limits,
          )
        : await imageEditor.saveJpegAsync(picked.uri, {
            quality: limits.quality,
          });
    return {
      ...sent,
      byteSize: (await files.infoAsync(sent.uri))?.size ?? picked.byteSize,
      thumbnailBase64: await previewOf(sent.uri),
    };
  } catch (error) {
    console.warn('[processImage] The photo goes as it is:', error);
    return {
      uri: picked.uri,
      width: picked.width ?? 0,
      height: picked.height ?? 0,
      byteSize: picked.byteSize,
      thumbnailBase64: null,
    };
  }
}

/** Standard Base64 of a small JPEG; null when the video shows nothing. */
export async function generateVideoThumbnail(
  videoUri: string,
): Promise<string | null> {
  try {
    const frame = await videoFrames.saveJpegAsync(videoUri, VIDEO_FRAME_MS);
    try {
      return await previewOf(frame);
    } finally {
      await files.removeAsync(frame);
    }
  } catch (error) {
    console.warn('[generateVideoThumbnail] No preview:', error);
    return null;
  }
}

/** The same for a photo, too. */
export async function generateThumbnail({
  uri,
  kind,
}: Pick<PickedMedia, 'uri' | 'kind'>): Promise<string | null> {
  return kind === 'video'
    ? generateVideoThumbnail(uri)
    : previewOf(uri).catch(() => null);
}

async function previewOf(picture: string): Promise<string | null> {
  await sodium.ready;
  for (const width of PREVIEW_WIDTHS) {
    const { uri } = await imageEditor.saveJpegAsync(picture, {
      resize: { width },
      quality: PREVIEW_QUALITY,
    });
    const preview = sodium.toStandardBase64(await files.readBytesAsync(uri));
    await files.removeAsync(uri);
    if (preview.length <= PREVIEW_MAX_CHARS) return preview;
  }
  return null;
}
