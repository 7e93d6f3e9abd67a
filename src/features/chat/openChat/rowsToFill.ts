import type { Attachment } from '../../../database/records';
import type { ChatPage } from '../../../sync/chatPage';
import { type BubbleContent, readBubble } from '../bubbles/bubbleContent';
import { gifSize, STICKER_SIZE, tileSize } from '../bubbles/tileSize';

/** The lowest that a row, each further line of its text and a quote can be. */
const ROW_HEIGHT = 41;
const LINE_HEIGHT = 22;
const QUOTE_HEIGHT = 44;
/** The line above it that says whose task it is. */
const TASK_HEIGHT = 18;
const VOICE_HEIGHT = 66;
/** Of a poll, which grows by its options. */
const POLL_HEIGHT = 77;
const OPTION_HEIGHT = 50;
/** Of an event with its answers, and of a list before its items are known. */
const CARD_HEIGHT = 110;
const GAME_HEIGHT = 300;
/** Of a map or a video's still, with what stands under it. */
const VIEW_HEIGHT = 180;
/** The narrowest that letters are on average, and the room for them in a row. */
const LETTER_WIDTH = 6;
const TEXT_PART = 0.8;
/** Header and composer at their lowest. */
const AROUND = 110;

type Room = {
  width: number;
  height: number;
  /** How high messages were when they were last drawn, by `clientMessageId`. */
  drawn?: ReadonlyMap<string, number>;
};

/** Without further lines. */
function heightOf(
  bubble: BubbleContent,
  attachment: Attachment | undefined,
): number {
  switch (bubble.kind) {
    case 'media':
      return tileSize(attachment).height;
    case 'gif':
      return gifSize(bubble.gif).height;
    case 'sticker':
      return STICKER_SIZE.height;
    case 'voice':
      return VOICE_HEIGHT;
    case 'poll':
      return POLL_HEIGHT + bubble.poll.options.length * OPTION_HEIGHT;
    case 'event':
      return bubble.event.eventId === null ? ROW_HEIGHT : CARD_HEIGHT;
    case 'checklist':
      return CARD_HEIGHT;
    case 'game':
      return GAME_HEIGHT;
    case 'location':
    case 'watchInvite':
      return VIEW_HEIGHT;
    default:
      return ROW_HEIGHT;
  }
}

/**
 * How many of the newest messages surely fill a window of this size, with those
 * that are still to come where there is room. Each more makes the chat open later,
 * one too few leaves a gap at its top, or has the oldest one made anew for each
 * that comes.
 */
export function rowsToFill(
  {
    messages,
    attachments,
    tasks,
  }: Pick<ChatPage, 'messages' | 'attachments' | 'tasks'>,
  { width, height, drawn }: Room,
): number {
  const lettersInLine = (width * TEXT_PART) / LETTER_WIDTH;
  let left = height - AROUND;
  let rows = 0;
  for (const message of messages) {
    if (left <= 0) break;
    rows += 1;
    const known = drawn?.get(message.clientMessageId);
    if (known !== undefined) {
      left -= known;
      continue;
    }
    const { id, content, replyToMessageId, clientMessageId } = message;
    const bubble = readBubble(message);
    const letters = 'text' in bubble ? bubble.text.length : 0;
    left -= heightOf(bubble, attachments.get(clientMessageId));
    left -= Math.floor(letters / lettersInLine) * LINE_HEIGHT;
    if (content !== null && replyToMessageId !== null) left -= QUOTE_HEIGHT;
    if (tasks.has(id)) left -= TASK_HEIGHT;
  }
  return rows + Math.max(0, Math.ceil(left / ROW_HEIGHT));
}

/** How many of any messages surely fill it on either side of its middle. */
export const rowsBeside = (windowHeight: number): number =>
  Math.ceil((windowHeight - AROUND) / 2 / ROW_HEIGHT);
