import { getProfileNamesByIds } from '../../database/dao/profilesDao';
import {
  insertTodo,
  isTodoDeleted,
  isTodoUnsent,
  markTodosDeleted,
  readChatOfTodo,
  readCurrentId,
  readTasksOfMessages,
  readTodos,
  writeTodoDone,
  writeTodoDue,
  writeTodoTitle,
} from '../../database/dao/todosDao';
import type { MessageTask, Todo } from '../../database/records';
import { digest } from '../../platform/digest';
import { isCurrentlyOnline } from '../../services/networkMonitor';
import { requireUserId, signedInUserId } from '../../services/signedInUser';
import { supabase } from '../../services/supabase';
import { scheduleTodoSync, syncTodos, todosChanged } from '../../sync/todos';
import { cutWhole } from '../../utils/cutWhole';
import { formatInAppLanguage } from '../../utils/date';
import { within } from '../../utils/within';

export const LONGEST_TITLE = 500;
const LONGEST_CHAT_TITLE = 120;
/** Nobody waits for a bad network to add a task. */
const ANSWER_MS = 1_000;
const WITHDRAWAL_MS = 5_000;

/** The message is a task already. */
export class TodoError extends Error {
  constructor(
    message: string,
    readonly existing: MessageTask | null = null,
  ) {
    super(message);
    this.name = 'TodoError';
  }
}

type NewTodo = {
  assigneeId?: string;
  conversationId?: string;
  messageId?: string;
  /** Only of a group. */
  chatTitle?: string;
};

/** The server takes neither zeros nor halves of characters. */
const UNSTORABLE = /[\0\p{Cs}]/gu;

const toTitle = (text: string) =>
  cutWhole(text.replace(UNSTORABLE, '').trim(), LONGEST_TITLE);

function noteChange(chats: (string | null)[]): void {
  todosChanged(chats);
  scheduleTodoSync();
}

/** Null for a title of blanks. Fails with a `TodoError` for a second task of one message. */
export async function addTodo(
  title: string,
  dueAt: string | null = null,
  { assigneeId, conversationId, messageId, chatTitle }: NewTodo = {},
): Promise<Todo | null> {
  const words = toTitle(title);
  if (!words) return null;
  const userId = requireUserId();
  const existing = messageId ? await findMessageTask(messageId) : null;
  if (existing)
    throw new TodoError('This message is already a task.', existing);
  const now = new Date().toISOString();
  const todo = await insertTodo({
    id: digest.randomUUID(),
    title: words,
    done: false,
    dueAt,
    createdAt: now,
    updatedAt: now,
    completedAt: null,
    ownerId: userId,
    assigneeId: assigneeId ?? userId,
    conversationId: conversationId ?? null,
    messageId: messageId ?? null,
    chatTitle: chatTitle ? cutWhole(chatTitle, LONGEST_CHAT_TITLE) : null,
  });
  noteChange([messageId ? todo.conversationId : null]);
  return todo;
}

export async function setTodoDone(id: string, done: boolean): Promise<void> {
  await writeTodoDone(id, done);
  noteChange([await readChatOfTodo(id)]);
}

/** One of blanks changes nothing. */
export async function renameTodo(id: string, title: string): Promise<void> {
  const words = toTitle(title);
  if (!words) return;
  await writeTodoTitle(id, words);
  noteChange([null]);
}

export async function setTodoDue(
  id: string,
  dueAt: string | null,
): Promise<void> {
  await writeTodoDue(id, dueAt);
  noteChange([null]);
}

export async function deleteTodo(id: string): Promise<void> {
  noteChange(await markTodosDeleted('one', [id]));
}

/** How many there were. */
export async function clearCompletedTodos(): Promise<number> {
  const cleared = await markTodosDeleted('completed', [requireUserId()]);
  noteChange(cleared);
  return cleared.length;
}

/** Takes a task back from whom it was given to. True once the server knows it. */
export async function unassignTodo(id: string): Promise<boolean> {
  const withdrawn = await markTodosDeleted('given', [id, requireUserId()]);
  noteChange(withdrawn);
  await within(WITHDRAWAL_MS, syncTodos());
  return withdrawn.length > 0 && !(await isTodoUnsent(id));
}

export async function listTodos(): Promise<{ open: Todo[]; done: Todo[] }> {
  const todos = await readTodos(requireUserId());
  return {
    open: todos.filter(({ done }) => !done),
    done: todos.filter(({ done }) => done),
  };
}

async function askServer(messageIds: string[]): Promise<MessageTask | null> {
  const { data } = await supabase
    .from('todos')
    .select('id, message_id, owner_id, assignee_id, done')
    .in('message_id', messageIds)
    .is('deleted_at', null)
    .limit(1)
    .maybeSingle();
  if (!data || (await isTodoDeleted(data.id))) return null;
  return {
    id: data.id,
    messageId: data.message_id,
    ownerId: data.owner_id,
    assigneeId: data.assignee_id ?? data.owner_id,
    done: data.done,
  };
}

/** Of this phone, or else of the server if it answers soon. */
export async function findMessageTask(
  messageId: string,
): Promise<MessageTask | null> {
  // It may have left since the person saw it.
  const ids = [...new Set([messageId, await readCurrentId(messageId)])];
  const [known] = (await readTasksOfMessages(ids)).values();
  if (known || !isCurrentlyOnline()) return known ?? null;
  return within(ANSWER_MS, askServer(ids));
}

/** By user: those who gave or got these tasks, besides the person themselves. */
export async function todoPeopleNames(
  todos: readonly Todo[],
): Promise<Map<string, string>> {
  const people = new Set(
    todos.flatMap(({ ownerId, assigneeId }) => [ownerId, assigneeId]),
  );
  people.delete(signedInUserId() ?? '');
  return getProfileNamesByIds([...people]);
}

type DueLabels = Record<'today' | 'tomorrow' | 'overdue', string>;

const DAY_MS = 86_400_000;

/** Null without a day. */
export function dueLabel(
  dueAt: string | null,
  labels: DueLabels,
): string | null {
  if (dueAt === null) return null;
  const due = new Date(dueAt);
  const midnight = (time: Date) => new Date(time).setHours(0, 0, 0, 0);
  // A day may have 23 or 25 hours.
  const days = Math.round((midnight(due) - midnight(new Date())) / DAY_MS);
  if (days < 0) return labels.overdue;
  if (days === 0) return labels.today;
  if (days === 1) return labels.tomorrow;
  return formatInAppLanguage(due, { day: 'numeric', month: 'short' });
}
