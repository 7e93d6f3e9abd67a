import { getReactionsForMessages } from '../database/dao/reactionsDao';
import { readTasksOfMessages } from '../database/dao/todosDao';
import type {
  Attachment,
  Message,
  MessageTask,
  Reaction,
} from '../database/records';
import { reuseItems, reuseMap } from '../utils/reuse';
import { getAttachmentsForMessages } from '../media/attachmentStore';
import { isImportedMessageId } from './importedMessages';
import {
  getConversationMessages,
  getMessagesByIds,
  getPinnedMessage,
} from './messageStore';
import { readItemsOf } from './shownItems';
import { readViewOnceOf } from './viewOnce';
import { readWriters } from './writers';

/** Messages, the newest first, with all that is drawn around them. */
export type ChatPage = {
  messages: Message[];
  /** By message; absent where nobody reacted. */
  reactions: Map<string, Reaction[]>;
  /** By client message id: the files of those that have one. */
  attachments: Map<string, Attachment>;
  /** What the messages answer, by its id. */
  replyTargets: Map<string, Message>;
  /** By message; absent where nobody made it a task. */
  tasks: Map<string, MessageTask>;
};

/** The newest page, and what else is drawn when a chat opens. */
export type NewestPage = ChatPage & {
  pinned: Message | null;
};

export const EMPTY_PAGE: NewestPage = {
  messages: [],
  reactions: new Map(),
  attachments: new Map(),
  replyTargets: new Map(),
  tasks: new Map(),
  pinned: null,
};

/** What a fresh page says as before stays as it is shown. */
export const reusePage = (shown: ChatPage, fresh: ChatPage): ChatPage => ({
  messages: reuseItems(
    shown.messages,
    fresh.messages,
    ({ clientMessageId }) => clientMessageId,
  ),
  reactions: reuseMap(shown.reactions, fresh.reactions),
  attachments: reuseMap(shown.attachments, fresh.attachments),
  replyTargets: reuseMap(shown.replyTargets, fresh.replyTargets),
  tasks: reuseMap(shown.tasks, fresh.tasks),
});

export const joinPages = (newer: ChatPage, older: ChatPage): ChatPage => ({
  messages: [...newer.messages, ...older.messages],
  reactions: new Map([...newer.reactions, ...older.reactions]),
  attachments: new Map([...newer.attachments, ...older.attachments]),
  replyTargets: new Map([...newer.replyTargets, ...older.replyTargets]),
  tasks: new Map([...newer.tasks, ...older.tasks]),
});

const sendersOf = (messages: Message[]) =>
  messages
    .map(({ senderId }) => senderId)
    .filter((id) => !isImportedMessageId(id));

/** Adds to messages what stands in other tables. */
export async function completePage(messages: Message[]): Promise<ChatPage> {
  // None of this belongs to messages that were moved here.
  const own = messages.filter(({ imported }) => !imported);
  const answered = own.flatMap(({ replyToMessageId }) =>
    replyToMessageId === null ? [] : [replyToMessageId],
  );
  const ids = own.map(({ id }) => id);
  const [reactions, attachments, replyTargets, tasks] = await Promise.all([
    getReactionsForMessages(ids),
    getAttachmentsForMessages(own),
    getMessagesByIds(answered),
    readTasksOfMessages(ids),
    readViewOnceOf(own),
    readItemsOf(own),
    readWriters(sendersOf(messages)),
  ]);
  // Hardly anybody else, so that this seldom asks anything.
  await readWriters([
    ...sendersOf([...replyTargets.values()]),
    ...[...tasks.values()].map(({ assigneeId }) => assigneeId),
  ]);
  return { messages, reactions, attachments, replyTargets, tasks };
}

export async function completeNewestPage(
  conversationId: string,
  messages: Message[],
): Promise<NewestPage> {
  const [page, pinned] = await Promise.all([
    completePage(messages),
    getPinnedMessage(conversationId),
  ]);
  return { ...page, pinned };
}

export const readNewestPage = async (
  conversationId: string,
): Promise<NewestPage> =>
  completeNewestPage(
    conversationId,
    await getConversationMessages(conversationId),
  );
