import { getReactionsForMessages } from '../database/dao/reactionsDao';
import type { Message, Reaction } from '../database/records';
import { reuseItems, reuseMap } from '../utils/reuse';
import { getConversationMessages, getMessagesByIds } from './messageStore';

/** Messages, the newest first, with all that is drawn around them. */
export type ChatPage = {
  messages: Message[];
  /** By message; absent where nobody reacted. */
  reactions: Map<string, Reaction[]>;
  /** What the messages answer, by its id. */
  replyTargets: Map<string, Message>;
};

export const EMPTY_PAGE: ChatPage = {
  messages: [],
  reactions: new Map(),
  replyTargets: new Map(),
};

/** What a fresh page says as before stays as it is shown. */
export const reusePage = (shown: ChatPage, fresh: ChatPage): ChatPage => ({
  messages: reuseItems(
    shown.messages,
    fresh.messages,
    ({ clientMessageId }) => clientMessageId,
  ),
  reactions: reuseMap(shown.reactions, fresh.reactions),
  replyTargets: reuseMap(shown.replyTargets, fresh.replyTargets),
});

export const joinPages = (newer: ChatPage, older: ChatPage): ChatPage => ({
  messages: [...newer.messages, ...older.messages],
  reactions: new Map([...newer.reactions, ...older.reactions]),
  replyTargets: new Map([...newer.replyTargets, ...older.replyTargets]),
});

/** Adds to messages what stands in other tables. */
export async function completePage(messages: Message[]): Promise<ChatPage> {
  const answered = messages.flatMap(({ replyToMessageId }) =>
    replyToMessageId === null ? [] : [replyToMessageId],
  );
  const [reactions, replyTargets] = await Promise.all([
    getReactionsForMessages(messages.map(({ id }) => id)),
    getMessagesByIds(answered),
  ]);
  return { messages, reactions, replyTargets };
}

export const readChatPage = async (
  ...page: Parameters<typeof getConversationMessages>
): Promise<ChatPage> => completePage(await getConversationMessages(...page));
