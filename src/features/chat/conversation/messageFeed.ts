import { createStore } from 'zustand/vanilla';

import type { Message } from '../../../database/records';
import {
  type ChatPage,
  completePage,
  readChatPage,
} from '../../../sync/chatPage';
import {
  getConversationMessages,
  getMessagesByIds,
  getPinnedMessage,
} from '../../../sync/messageStore';
import {
  getCachedChat,
  setCachedChat,
  whenCachedChat,
} from '../../../sync/openChatCache';
import { mergeRepaint, repaintLimit } from '../../../sync/repaint';
import { coalesced } from '../../../utils/coalesced';
import { reuseItems, reuseMap, reuseValue } from '../../../utils/reuse';

const PAGE = 40;

/** What an open chat shows. Whatever a reload didn't change stays the same. */
export type FeedState = ChatPage & {
  pinned: Message | null;
  /** There may be more than what was read. */
  hasOlder: boolean;
  isLoadingOlder: boolean;
  /** Everything newest that this phone holds has been read once. */
  isLoaded: boolean;
};

const idOf = (message: Message) => message.clientMessageId;
const EMPTY: ChatPage = {
  messages: [],
  reactions: new Map(),
  replyTargets: new Map(),
};

/** The messages of one open chat, as far back as the person has scrolled. */
export function createMessageFeed(conversationId: string) {
  const store = createStore<FeedState>()(() => ({
    ...(getCachedChat(conversationId) ?? EMPTY),
    pinned: null,
    hasOlder: true,
    isLoadingOlder: false,
    isLoaded: false,
  }));
  /** Shown already, and on their way into the database. */
  let unstored: Message[] = [];
  /** How many of the newest messages a reload covers. */
  let covered = PAGE;
  /** Changed somewhere in the part that a reload doesn't cover. */
  const touched = new Set<string>();

  const storedMessages = () => {
    const ids = new Set(unstored.map(idOf));
    const { messages } = store.getState();
    return ids.size === 0
      ? messages
      : messages.filter((message) => !ids.has(idOf(message)));
  };

  function publish(page: ChatPage, changes: Partial<FeedState> = {}): void {
    const stored = new Set(page.messages.map(idOf));
    unstored = unstored.filter((message) => !stored.has(idOf(message)));
    const shown = store.getState();
    store.setState({
      messages: reuseItems(
        shown.messages,
        [...unstored, ...page.messages],
        idOf,
      ),
      reactions: reuseMap(shown.reactions, page.reactions),
      replyTargets: reuseMap(shown.replyTargets, page.replyTargets),
      ...changes,
    });
  }

  // One after another: a page that arrives during a reload would be lost.
  let lastTurn: Promise<unknown> = Promise.resolve();
  function inTurn(job: () => Promise<void>): Promise<void> {
    const turn = lastTurn.then(job);
    lastTurn = turn.catch(() => undefined);
    return turn;
  }

  async function rereadTouched(messages: Message[]): Promise<Message[]> {
    const ids = [...touched];
    touched.clear();
    if (ids.length === 0) return messages;
    const fresh = await getMessagesByIds(ids);
    return messages.flatMap((message) =>
      ids.includes(message.id) ? (fresh.get(message.id) ?? []) : message,
    );
  }

  async function refresh(): Promise<void> {
    const limit = repaintLimit(covered, PAGE);
    const fresh = await getConversationMessages(conversationId, { limit });
    const merged = mergeRepaint(storedMessages(), fresh, limit);
    const messages = await rereadTouched(merged.messages);
    const [page, pinned] = await Promise.all([
      completePage(messages),
      getPinnedMessage(conversationId),
    ]);
    publish(page, {
      pinned: reuseValue(store.getState().pinned, pinned),
      isLoaded: true,
      ...(!merged.keptOlder && { hasOlder: fresh.length === limit }),
    });
    if (merged.keptOlder) covered = Math.max(covered, messages.length);
    setCachedChat(conversationId, {
      ...page,
      messages: store.getState().messages.slice(0, PAGE),
    });
  }

  async function readOlder(): Promise<void> {
    const shown = storedMessages();
    const page = await readChatPage(conversationId, {
      limit: PAGE,
      before: shown.at(-1),
    });
    const known = new Set(shown.map(idOf));
    const older = page.messages.filter((message) => !known.has(idOf(message)));
    covered += older.length;
    const { reactions, replyTargets } = store.getState();
    publish(
      {
        messages: [...shown, ...older],
        reactions: new Map([...reactions, ...page.reactions]),
        replyTargets: new Map([...replyTargets, ...page.replyTargets]),
      },
      { hasOlder: page.messages.length === PAGE },
    );
  }

  const reloadOnce = coalesced(() => inTurn(refresh));

  return {
    store,

    /** After anything changed. Name a message that may lie far back. */
    async reload(messageId?: string): Promise<void> {
      if (messageId !== undefined) touched.add(messageId);
      try {
        await reloadOnce();
      } catch (error) {
        console.warn('[Conversation] Could not read the messages:', error);
      }
    },

    async loadOlder(): Promise<void> {
      const { hasOlder, isLoadingOlder, messages } = store.getState();
      if (!hasOlder || isLoadingOlder || messages.length === 0) return;
      store.setState({ isLoadingOlder: true });
      try {
        await inTurn(readOlder);
      } catch (error) {
        console.warn('[Conversation] Could not read older messages:', error);
      } finally {
        store.setState({ isLoadingOlder: false });
      }
    },

    /** Shows what was written before it is stored. */
    show(message: Message): void {
      unstored = [message, ...unstored];
      store.setState(({ messages }) => ({ messages: [message, ...messages] }));
    },

    /** It couldn't be stored. */
    takeBack(clientMessageId: string): void {
      const others = (message: Message) => idOf(message) !== clientMessageId;
      unstored = unstored.filter(others);
      store.setState(({ messages }) => ({ messages: messages.filter(others) }));
    },

    /** Reading ahead may end after the screen has opened. */
    fillFromCache: () =>
      whenCachedChat(conversationId, (page) => {
        if (store.getState().messages.length === 0) publish(page);
      }),
  };
}

export type MessageFeed = ReturnType<typeof createMessageFeed>;
