import type { ChatPage } from '../../../sync/chatPage';
import { tileSize } from '../bubbles/tileSize';

/** The lowest that a row, each further line of its text and a quote can be. */
const ROW_HEIGHT = 41;
const LINE_HEIGHT = 22;
const QUOTE_HEIGHT = 44;
const VOICE_HEIGHT = 66;
/** The narrowest that letters are on average, and the room for them in a row. */
const LETTER_WIDTH = 6;
const TEXT_PART = 0.8;
/** Header and composer at their lowest. */
const AROUND = 110;

type Room = { width: number; height: number };

/**
 * How many of the newest messages surely fill a window of this size, with those
 * that are still to come where there is room. Each more makes the chat open later,
 * one too few leaves a gap at its top, or has the oldest one made anew for each
 * that comes.
 */
export function rowsToFill(
  { messages, attachments }: Pick<ChatPage, 'messages' | 'attachments'>,
  { width, height }: Room,
): number {
  const lettersInLine = (width * TEXT_PART) / LETTER_WIDTH;
  let left = height - AROUND;
  let rows = 0;
  for (const message of messages) {
    if (left <= 0) break;
    const { content, messageType, replyToMessageId, clientMessageId } = message;
    if (messageType === 'image' || messageType === 'video')
      left -= tileSize(attachments.get(clientMessageId)).height - ROW_HEIGHT;
    if (messageType === 'voice') left -= VOICE_HEIGHT - ROW_HEIGHT;
    const lines = Math.floor((content?.length ?? 0) / lettersInLine);
    left -= ROW_HEIGHT + lines * LINE_HEIGHT;
    if (content !== null && replyToMessageId !== null) left -= QUOTE_HEIGHT;
    rows += 1;
  }
  return rows + Math.max(0, Math.ceil(left / ROW_HEIGHT));
}

/** How many of any messages surely fill it on either side of its middle. */
export const rowsBeside = (windowHeight: number): number =>
  Math.ceil((windowHeight - AROUND) / 2 / ROW_HEIGHT);
