import { readMessages } from '../database/dao/messagesDao';
import type { Attachment } from '../database/records';
import { files } from '../platform/files';
import { imageEditor } from '../platform/imageEditor';
import { isDrawable } from '../utils/isDrawable';
import { mayMove } from './mayMove';

/** Before the ending of its name: the file is kept, but nobody draws it. */
const MARK = '.undrawn';
/** What views show as a broken picture. */
const BROKEN = 'data:image/jpeg;base64,';

/** One that moves is drawn anew all the time. */
const MOST_MOVING_POINTS = 4_000_000;
/** People send pictures as documents because they are large. */
const MOST_DOCUMENT_POINTS = 100_000_000;

async function isDocument({ messageId }: Attachment): Promise<boolean> {
  const now = new Date().toISOString();
  const [message] = await readMessages([messageId], now);
  return message?.messageType === 'document';
}

/**
 * Looks once at a file that has come, so that chats can draw it in their first
 * frame. Returns where it lies from now on.
 */
export async function markUndrawn(
  uri: string,
  attachment: Attachment,
): Promise<string> {
  const size = await imageEditor.sizeAsync(uri).catch(() => null);
  // No picture at all, or a small one, as nearly always.
  if (!size || isDrawable(size, MOST_MOVING_POINTS)) return uri;
  const isBearable =
    isDrawable(size) ||
    (isDrawable(size, MOST_DOCUMENT_POINTS) && (await isDocument(attachment)));
  if (isBearable && !(await mayMove(uri))) return uri;
  const marked = uri.replace(/(\.\w+)?$/, `${MARK}$1`);
  await files.moveAsync(uri, marked);
  return marked;
}

const isUndrawn = (uri: string) => uri.includes(MARK);

/** For places that show many at once: larger ones would hold up the screen. */
export const isQuicklyDrawn = async (uri: string): Promise<boolean> =>
  !isUndrawn(uri) &&
  imageEditor.sizeAsync(uri).then(
    (size) => isDrawable(size),
    () => false,
  );

/** What picture and video views draw; null while it hasn't been asked for. */
export const drawnAddress = (uri: string): string | null =>
  isUndrawn(uri) ? BROKEN : files.viewAddress(uri);

export const openDrawnAddress = async (uri: string): Promise<string> =>
  isUndrawn(uri) ? BROKEN : files.viewAddressAsync(uri);
