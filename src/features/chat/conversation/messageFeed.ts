import { createStore } from 'zustand/vanilla';

import type { Attachment, Message } from '../../../database/records';
import {
  type ChatPage,
  completeNewestPage,
  completePage,
  EMPTY_PAGE,
  joinPages,
  type NewestPage,
  readChatPage,
  reusePage,
} from '../../../sync/chatPage';
import {
  getConversationMessages,
  getLaterMessage,
  getMessagesByIds,
} from '../../../sync/messageStore';
import {
  changesOf,
  getCachedChat,
  setCachedChat,
  whenCachedChat,
} from '../../../sync/openChatCache';
import { isOver } from '../../../sync/lifetimes';
import { isWaiting } from '../../../sync/messageOrder';
import { mergeRepaint, repaintLimit } from '../../../sync/repaint';
import { messageHasTopic } from '../../../sync/topics';
import { coalesced } from '../../../utils/coalesced';
import { reuseValue } from '../../../utils/reuse';
import { shared } from '../../../utils/shared';

const PAGE = 40;
/** Few: a browser keeps the place only while what is in view stays drawn. */
export const NEWER_PAGE = 10;
/** More than this at once would push what is read further up out of view. */
const MOST_NEWS = 20;

/** What an open chat shows. Whatever a reload didn't change stays the same. */
type FeedState = NewestPage & {
  /** There may be more than what was read. */
  hasOlder: boolean;
  isLoadingOlder: boolean;
  /** The person looks at a part of the chat that doesn't reach its end. */
  hasNewer: boolean;
  /** Another number: the messages are those of another part of the chat. */
  part: number;
  /** How many newer messages were read since the part was gone to. */
  newerRead: number;
  /** Everything newest that this phone holds has been read once. */
  isLoaded: boolean;
};

/** Only then may there be more before it. */
const isFull = ({ messages }: ChatPage) => messages.length === PAGE;

const idOf = (message: Message) => message.clientMessageId;

/** Shown already, and on its way into the database. */
type Unstored = { message: Message; file?: Attachment; isTakenBack?: true };

/** Takes a while for a long video: its chat may be closed and opened meanwhile. */
const beingKept = new Set<Unstored>();

const keptIn = (conversationId: string): Unstored[] =>
  [...beingKept]
    .filter(({ message }) => message.conversationId === conversationId)
    .reverse();

/** A message, and how many newer ones are read with it. */
type PlaceInChat = { messageId: string; newer: number };

/** Shows only some of a chat's messages. */
export type Topic = {
  key: string;
  /** What is in view of it already. */
  shown: NewestPage;
  /**
   * Before it, nothing of that is found in the database. False when all of the
   * topic is.
   */
  prepare: () => Promise<boolean>;
  /** Looks further back in the chat. False when there is nothing more. */
  findOlder: () => Promise<boolean>;
};

/**
 * The messages of one open chat: from the newest as far back as the person has
 * scrolled, or a part around a message that was looked for.
 */
export function createMessageFeed(
  conversationId: string,
  start?: PlaceInChat,
  topic?: Topic,
) {
  const isShown = ({ content }: Message) =>
    !topic || messageHasTopic(content, topic.key);
  const known = start ? null : (topic?.shown ?? getCachedChat(conversationId));
  const store = createStore<FeedState>()(() => ({
    ...(known ?? EMPTY_PAGE),
    hasOlder: known === null || isFull(known) || topic !== undefined,
    isLoadingOlder: false,
    hasNewer: false,
    part: 0,
    newerRead: 0,
    isLoaded: known !== null,
  }));
  let unstored = start
    ? []
    : keptIn(conversationId).filter(({ message }) => isShown(message));
  let mayFindOlder = topic !== undefined;
  /** The part in view ends before this message; null at the end of the chat. */
  let end: Message | null = null;
  /** How many messages from there on a reload covers. */
  let covered = PAGE;
  /** The person reads further up. */
  let isReadingBack = false;
  /** Changed somewhere in the part that a reload doesn't cover. */
  const touched = new Set<string>();

  function storedMessages(): Message[] {
    const { messages } = store.getState();
    const ids = new Set(unstored.map(({ message }) => idOf(message)));
    return messages.filter((message) => !ids.has(idOf(message)));
  }

  function publish(page: ChatPage, changes: Partial<FeedState> = {}): void {
    const stored = new Set(page.messages.map(idOf));
    unstored = unstored.filter(
      ({ message, isTakenBack }) => !isTakenBack && !stored.has(idOf(message)),
    );
    const messages = [
      ...unstored.map(({ message }) => message),
      ...page.messages,
    ];
    const attachments = new Map(page.attachments);
    for (const { message, file } of unstored)
      if (file) attachments.set(idOf(message), file);
    store.setState({
      ...reusePage(store.getState(), { ...page, messages, attachments }),
      ...changes,
    });
  }

  function publishNewest(
    { pinned, firstUnreadId, ...page }: NewestPage,
    changes: Partial<FeedState>,
  ): void {
    const shown = store.getState();
    publish(page, {
      pinned: reuseValue(shown.pinned, pinned),
      // What is read meanwhile was unread when the person came.
      firstUnreadId: shown.isLoaded ? shown.firstUnreadId : firstUnreadId,
      isLoaded: true,
      ...changes,
    });
  }

  async function rereadTouched(messages: Message[]): Promise<Message[]> {
    const ids = [...touched];
    touched.clear();
    if (ids.length === 0) return messages;
    const fresh = await getMessagesByIds(ids);
    return messages
      .flatMap((message) =>
        ids.includes(message.id) ? (fresh.get(message.id) ?? []) : message,
      )
      .filter(isShown);
  }

  /** Leaves what has just come for later. */
  async function endAtShown(shown: Message[], fresh: Message[]) {
    const known = new Set(shown.map(idOf));
    const news = fresh.filter((message) => !known.has(idOf(message)));
    const newest = shown.find((message) => !isWaiting(message));
    if (news.length <= MOST_NEWS || !newest) return;
    end = await getLaterMessage(newest, 1, topic?.key);
  }

  async function refresh({ elsewhere = false, newer = 0 } = {}): Promise<void> {
    const readAfter = changesOf(conversationId);
    const limit = repaintLimit(covered, PAGE);
    const fresh = await getConversationMessages(conversationId, {
      limit,
      before: end ?? undefined,
      topic: topic?.key,
    });
    const shown = elsewhere
      ? []
      : storedMessages().filter((message) => !isOver(message));
    if (elsewhere) isReadingBack = false;
    if (end === null && isReadingBack) {
      await endAtShown(shown, fresh);
      if (end !== null) return refresh();
    }
    const merged = mergeRepaint(shown, fresh, limit);
    const messages = await rereadTouched(merged.messages);
    const page = topic
      ? { ...EMPTY_PAGE, ...(await completePage(messages)) }
      : await completeNewestPage(conversationId, messages);
    const { part, newerRead } = store.getState();
    publishNewest(page, {
      hasNewer: end !== null,
      ...(elsewhere
        ? { part: part + 1, newerRead: 0 }
        : { newerRead: newerRead + newer }),
      ...(!merged.keptOlder && {
        hasOlder: fresh.length === limit || mayFindOlder,
      }),
    });
    if (merged.keptOlder) covered = Math.max(covered, messages.length);
    if (end === null && !topic)
      setCachedChat(
        conversationId,
        { ...page, messages: page.messages.slice(0, PAGE) },
        readAfter,
      );
  }

  async function readOlder(): Promise<void> {
    const shown = storedMessages();
    const page = await readChatPage(conversationId, {
      limit: PAGE,
      before: shown.at(-1),
      topic: topic?.key,
    });
    const known = new Set(shown.map(idOf));
    const older = page.messages.filter((message) => !known.has(idOf(message)));
    covered += older.length;
    publish(
      joinPages(
        { ...store.getState(), messages: shown },
        { ...page, messages: older },
      ),
      { hasOlder: isFull(page) || mayFindOlder },
    );
  }

  async function readNewer(): Promise<void> {
    if (end === null) return;
    end = await getLaterMessage(end, NEWER_PAGE, topic?.key);
    covered += NEWER_PAGE;
    await refresh({ newer: NEWER_PAGE });
  }

  async function readAround({
    messageId,
    newer,
  }: PlaceInChat): Promise<boolean> {
    const target = (await getMessagesByIds([messageId])).get(messageId);
    if (target?.conversationId !== conversationId) return false;
    end = await getLaterMessage(target, newer + 1, topic?.key);
    covered = newer + PAGE;
    await refresh({ elsewhere: true });
    return true;
  }

  async function readEnd(): Promise<void> {
    if (end === null) return;
    end = null;
    covered = PAGE;
    await refresh({ elsewhere: true });
  }

  // One after another: what arrives during another reading would be lost.
  let lastTurn: Promise<unknown> = Promise.resolve();
  async function inTurn(job: () => Promise<void>): Promise<void> {
    const turn = lastTurn.then(job);
    lastTurn = turn.catch(() => undefined);
    try {
      await turn;
    } catch (error) {
      console.warn('[Conversation] Could not read the messages:', error);
    }
  }
  const reload = coalesced(() => inTurn(() => refresh()));
  const findOlder = async () =>
    (await topic?.findOlder().catch((error: unknown) => {
      console.warn('[Conversation] Could not look for a topic:', error);
      return false;
    })) ?? false;
  const readingNewer = shared<void>();

  async function goTo(place: PlaceInChat): Promise<boolean> {
    let isHere = false;
    await inTurn(async () => {
      isHere = await readAround(place);
    });
    return isHere;
  }
  async function begin(place: PlaceInChat): Promise<void> {
    if (!(await goTo(place))) await reload();
  }

  if (known && unstored.length > 0) publish(known);
  if (start) void begin(start);
  else if (topic)
    void inTurn(async () => {
      mayFindOlder = await topic.prepare();
      await refresh();
    });
  else if (!known) {
    // Whichever is first: what the list reads ahead, or this.
    whenCachedChat(conversationId, (page) => {
      if (!store.getState().isLoaded)
        publishNewest(page, { hasOlder: isFull(page) });
    });
    void reload();
  }

  return {
    store,

    /** After anything changed. Name a message that may lie far back. */
    reload(messageId?: string): Promise<void> {
      if (messageId !== undefined) touched.add(messageId);
      return reload();
    },

    async loadOlder(): Promise<void> {
      const { hasOlder, isLoadingOlder, messages } = store.getState();
      if (!hasOlder || isLoadingOlder || (messages.length === 0 && !topic))
        return;
      store.setState({ isLoadingOlder: true });
      await inTurn(async () => {
        if (store.getState().hasOlder) await readOlder();
      });
      const oldest = messages.at(-1)?.clientMessageId;
      const isUnmoved = () =>
        store.getState().messages.at(-1)?.clientMessageId === oldest;
      while (mayFindOlder && isUnmoved()) {
        mayFindOlder = await findOlder();
        await inTurn(readOlder);
      }
      store.setState({ isLoadingOlder: false });
    },

    readsBack(isFarFromNewest: boolean): void {
      isReadingBack = isFarFromNewest;
    },

    async loadNewer(): Promise<void> {
      if (store.getState().hasNewer)
        await readingNewer(conversationId, () => inTurn(readNewer));
    },

    /** False when this phone doesn't have the message. */
    goTo,

    goToEnd: () => inTurn(readEnd),

    beginUnreadAt: (firstUnreadId: string) => store.setState({ firstUnreadId }),

    /** Shows what was written or picked before it is stored. */
    show(message: Message, file?: Attachment): void {
      const entry = { message, file };
      unstored = [entry, ...unstored];
      if (file) {
        // The chat itself keeps it, too.
        if (!topic) beingKept.add(entry);
        store.setState(({ attachments }) => ({
          attachments: new Map(attachments).set(idOf(message), file),
        }));
      }
      store.setState({ firstUnreadId: null });
      if (end !== null) void inTurn(readEnd);
      else
        store.setState(({ messages, replyTargets }) => {
          const answered = messages.find(
            ({ id }) => id === message.replyToMessageId,
          );
          return {
            messages: [message, ...messages],
            replyTargets: answered
              ? new Map(replyTargets).set(answered.id, answered)
              : replyTargets,
          };
        });
    },

    /** The database has the message and its file. */
    kept(clientMessageId: string): void {
      for (const entry of beingKept)
        if (idOf(entry.message) === clientMessageId) beingKept.delete(entry);
    },

    /** It couldn't be stored. */
    takeBack(clientMessageId: string): void {
      const others = (message: Message) => idOf(message) !== clientMessageId;
      const entry = unstored.find(({ message }) => !others(message));
      if (entry) {
        // Its chat may have been opened anew since.
        entry.isTakenBack = true;
        beingKept.delete(entry);
      }
      unstored = unstored.filter((each) => each !== entry);
      store.setState(({ messages }) => ({ messages: messages.filter(others) }));
    },
  };
}

export type MessageFeed = ReturnType<typeof createMessageFeed>;

/** For what is being sent. */
export type Outgoing = Pick<MessageFeed, 'show' | 'kept' | 'takeBack'>;
