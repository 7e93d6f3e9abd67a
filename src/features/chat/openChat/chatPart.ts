import { readHistoriesOfChat } from '../../../database/dao/importedMessagesDao';
import type { Message } from '../../../database/records';
import { isOver } from '../../../sync/lifetimes';
import { isWaiting, newestFirst } from '../../../sync/messageOrder';
import {
  getConversationMessages,
  getLaterMessage,
  getMessagesByIds,
} from '../../../sync/messageStore';
import { mergeRepaint, repaintLimit } from '../../../sync/repaint';
import { messageHasTopic } from '../../../sync/topics';

export const PAGE = 40;
/** Few: a browser keeps the place only while what is in view stays drawn. */
export const NEWER_PAGE = 10;
/** More than this at once would push what is read further up out of view. */
const MOST_NEWS = 20;

/** A message, and how many newer ones are read with it. */
export type PlaceInChat = { messageId: string; newer: number };

type Reading = {
  messages: Message[];
  /** There may be more before them. Absent where the reading didn't tell. */
  hasOlder?: boolean;
};

const idOf = (message: Message) => message.clientMessageId;

/**
 * Reads the part of a chat that is in view: from its end, or from further back,
 * as far as the person has scrolled. `topic`: only the messages that have it.
 */
export function createChatPart(conversationId: string, topic?: string) {
  /** The part ends before this message; null at the end of the chat. */
  let end: Message | null = null;
  /** How many messages from there on a reload covers. */
  let covered = PAGE;
  /** The person reads further up. */
  let isReadingBack = false;
  /** Changed somewhere in the part that a reload doesn't cover. */
  const touched = new Set<string>();
  /** The moved chats in it when a reload last covered the whole part. */
  let histories: string | null = null;

  const includes = ({ content }: Message) =>
    topic === undefined || messageHasTopic(content, topic);

  async function rereadTouched(messages: Message[]): Promise<Message[]> {
    const ids = [...touched];
    touched.clear();
    if (ids.length === 0) return messages;
    const fresh = await getMessagesByIds(ids);
    return messages
      .flatMap((message) =>
        ids.includes(message.id) ? (fresh.get(message.id) ?? []) : message,
      )
      .filter(includes);
  }

  /** Leaves what has just come for later. */
  async function endAtShown(shown: Message[], fresh: Message[]) {
    const newest = shown.find((message) => !isWaiting(message));
    if (!newest) return;
    const known = new Set(shown.map(idOf));
    // A reload may also read older ones than are shown.
    const news = fresh.filter(
      (message) =>
        !known.has(idOf(message)) && newestFirst(message, newest) < 0,
    );
    if (news.length <= MOST_NEWS) return;
    end = await getLaterMessage(newest, 1, topic);
  }

  /** A moved chat that came or went may lie further back than a reload reads. */
  async function readingLimit(): Promise<number> {
    const limit = repaintLimit(covered, PAGE);
    if (covered <= limit) return limit;
    const now = await readHistoriesOfChat(conversationId);
    if (now === histories) return limit;
    histories = now;
    return covered;
  }

  /** `shown`: what is in view of this part already. */
  async function read(shown: Message[]): Promise<Reading> {
    const limit = await readingLimit();
    const fresh = await getConversationMessages(conversationId, {
      limit,
      before: end ?? undefined,
      topic,
    });
    // Who has just come here was elsewhere when they read back.
    if (shown.length === 0) isReadingBack = false;
    const lasting = shown.filter((message) => !isOver(message));
    if (end === null && isReadingBack) {
      await endAtShown(lasting, fresh);
      if (end !== null) return read(shown);
    }
    const merged = mergeRepaint(lasting, fresh, limit);
    const messages = await rereadTouched(merged.messages);
    if (!merged.keptOlder)
      return { messages, hasOlder: fresh.length === limit };
    covered = Math.max(covered, messages.length);
    return { messages };
  }

  return {
    includes,
    read,

    /** Only those before what is shown. */
    async readOlder(shown: Message[]): Promise<Reading> {
      histories ??= await readHistoriesOfChat(conversationId);
      const page = await getConversationMessages(conversationId, {
        limit: PAGE,
        before: shown.at(-1),
        topic,
      });
      const known = new Set(shown.map(idOf));
      const messages = page.filter((message) => !known.has(idOf(message)));
      covered += messages.length;
      return { messages, hasOlder: page.length === PAGE };
    },

    isAtEnd: () => end === null,

    /** The next reading covers newer ones, too. */
    async growNewer(): Promise<void> {
      if (end === null) return;
      end = await getLaterMessage(end, NEWER_PAGE, topic);
      covered += NEWER_PAGE;
    },

    /** False when this phone doesn't have the message. */
    async moveTo({ messageId, newer }: PlaceInChat): Promise<boolean> {
      const target = (await getMessagesByIds([messageId])).get(messageId);
      if (target?.conversationId !== conversationId) return false;
      const older = await getConversationMessages(conversationId, {
        limit: newer,
        before: target,
        topic,
      });
      // Near the chat's beginning more of them fill the screen: newer ones that are
      // read into a gap would push the message out of view.
      const later = 2 * newer - older.length;
      end = await getLaterMessage(target, later + 1, topic);
      covered = later + PAGE;
      return true;
    },

    moveToEnd(): void {
      end = null;
      covered = PAGE;
    },

    /** The next reading looks at this message, however far back it lies. */
    touch: (messageId: string) => void touched.add(messageId),

    readsBack(isFarFromNewest: boolean): void {
      isReadingBack = isFarFromNewest;
    },
  };
}
