import { getReactionsForMessages } from '../database/dao/reactionsDao';
import type { Message, Reaction } from '../database/records';
import { getConversationMessages, getMessagesByIds } from './messageStore';

/** Messages, the newest first, with all that is drawn around them. */
export type ChatPage = {
  messages: Message[];
  /** By message; absent where nobody reacted. */
  reactions: Map<string, Reaction[]>;
  /** What the messages answer, by its id. */
  replyTargets: Map<string, Message>;
};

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
