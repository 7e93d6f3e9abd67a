import { lockedState } from '../../../crypto/placeholders';
import type { Message } from '../../../database/records';
import { type GifPayload, parseGifPayload } from '../../../media/gifs';
import {
  locationFromMessage,
  type Place,
} from '../../../media/locationService';
import {
  parseStatusReply,
  type StatusReply,
} from '../../../messages/statusReply';
import { parseInvite } from '../../../messages/watchInvite';
import { parseTopicTag } from '../../../sync/topics';
import { isViewOnce } from '../../../sync/viewOnce';
import {
  type ChecklistContent,
  type EventContent,
  type GameContent,
  type PollContent,
  readChecklistContent,
  readEventContent,
  readGameContent,
  readPollContent,
} from '../../productivity/itemContents';
import { emojiOnlyOf } from '../emoji/emojiText';
import { firstUrl } from '../../../messages/links';

type Notice =
  | 'deleted'
  | 'waiting'
  | 'cannotOpen'
  | 'notEncrypted'
  | 'gifUnavailable'
  | 'stickerUnavailable';

/** What stands in a bubble. */
export type BubbleContent =
  | { kind: 'notice'; notice: Notice }
  | { kind: 'emoji'; emoji: string[]; topic: string | null }
  | {
      kind: 'text';
      text: string;
      topic: string | null;
      /** The status that the text answers. */
      statusReply: StatusReply | null;
      /** A page to show a preview of. */
      link: string | null;
    }
  | {
      kind: 'media';
      media: 'image' | 'video';
      /** Stands under it; often empty. */
      text: string;
      topic: string | null;
    }
  | { kind: 'gif'; gif: GifPayload }
  /** `gif`: null for one that the sender has made, which is a file. */
  | { kind: 'sticker'; gif: GifPayload | null }
  | { kind: 'document' }
  | { kind: 'voice' }
  /** A photo or a voice message. */
  | { kind: 'viewOnce' }
  | { kind: 'poll'; poll: PollContent }
  | { kind: 'event'; event: EventContent }
  | { kind: 'checklist'; checklist: ChecklistContent }
  | { kind: 'game'; game: GameContent }
  /** `place`: null for one that can't be read. */
  | { kind: 'location'; place: Place | null }
  /** To a video that all see in step. */
  | { kind: 'watchInvite'; videoId: string }
  /** Nothing draws this type yet, so the bubble says what it is. */
  | { kind: 'summary' };

export function readBubble(message: Message): BubbleContent {
  const { messageType, content, deletedAt } = message;
  if (deletedAt) return { kind: 'notice', notice: 'deleted' };
  const sealed = lockedState(message);
  if (sealed)
    return {
      kind: 'notice',
      notice: sealed === 'unreadable' ? 'cannotOpen' : sealed,
    };
  if (message.imported) return readImported(content ?? '');
  if (messageType === 'document') return { kind: 'document' };
  if (messageType === 'voice') return { kind: 'voice' };
  if (isViewOnce(messageType)) return { kind: 'viewOnce' };
  if (messageType === 'sticker' && !content)
    return { kind: 'sticker', gif: null };
  if (messageType === 'gif' || messageType === 'sticker') {
    const gif = parseGifPayload(content);
    return gif
      ? { kind: messageType, gif }
      : { kind: 'notice', notice: `${messageType}Unavailable` };
  }
  switch (messageType) {
    case 'poll':
      return { kind: 'poll', poll: readPollContent(content) };
    case 'event':
      return { kind: 'event', event: readEventContent(content) };
    case 'checklist':
      return { kind: 'checklist', checklist: readChecklistContent(content) };
    case 'game':
      return { kind: 'game', game: readGameContent(content) };
    case 'location':
      return { kind: 'location', place: locationFromMessage(content) };
  }
  const isMedia = messageType === 'image' || messageType === 'video';
  if (!isMedia && messageType !== 'text') return { kind: 'summary' };

  const videoId = messageType === 'text' ? parseInvite(content) : null;
  if (videoId) return { kind: 'watchInvite', videoId };
  const tag = parseTopicTag(content);
  const topic = tag?.topic ?? null;
  if (isMedia) {
    const text = (tag?.body ?? content ?? '').trim();
    return { kind: 'media', media: messageType, text, topic };
  }
  const statusReply = parseStatusReply(content);
  const text = statusReply?.body ?? tag?.body ?? content ?? '';
  const emoji = statusReply ? null : emojiOnlyOf(text);
  if (emoji) return { kind: 'emoji', emoji, topic };
  return { kind: 'text', text, topic, statusReply, link: firstUrl(text) };
}

/** Written elsewhere: what looks like a sign of ours is none. */
function readImported(text: string): BubbleContent {
  const emoji = emojiOnlyOf(text);
  return emoji
    ? { kind: 'emoji', emoji, topic: null }
    : { kind: 'text', text, topic: null, statusReply: null, link: null };
}
