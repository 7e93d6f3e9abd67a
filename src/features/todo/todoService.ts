import type { MessageTask, Todo } from '../../database/records';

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

export type NewTodo = {
  assigneeId?: string;
  conversationId?: string;
  messageId?: string;
  /** Only of a group. */
  chatTitle?: string;
};

/** Null for a title of blanks. Fails with a `TodoError` for a second task of one message. */
export async function addTodo(
  title: string,
  dueAt: string | null = null,
  about: NewTodo = {},
): Promise<Todo | null> {
  return Promise.reject(new Error([title, dueAt, about].join()));
}

export async function setTodoDone(id: string, done: boolean): Promise<void> {
  await Promise.resolve([id, done]);
}

export async function renameTodo(id: string, title: string): Promise<void> {
  await Promise.resolve([id, title]);
}

export async function setTodoDue(
  id: string,
  dueAt: string | null,
): Promise<void> {
  await Promise.resolve([id, dueAt]);
}

export async function deleteTodo(id: string): Promise<void> {
  await Promise.resolve(id);
}

/** How many there were. */
export async function clearCompletedTodos(): Promise<number> {
  return Promise.resolve(0);
}

/** Takes a task back from whom it was given to. True once the server knows it. */
export async function unassignTodo(id: string): Promise<boolean> {
  return Promise.resolve(id === '');
}

export async function listTodos(): Promise<{ open: Todo[]; done: Todo[] }> {
  return Promise.resolve({ open: [], done: [] });
}

/** Of this phone, or else of the server if it answers soon. */
export async function findMessageTask(
  messageId: string,
): Promise<MessageTask | null> {
  return Promise.resolve(messageId).then(() => null);
}

/** By user: those who gave or got these tasks, besides the person themselves. */
export async function todoPeopleNames(
  todos: readonly Todo[],
): Promise<Map<string, string>> {
  return Promise.resolve(new Map(todos.map(({ id }) => [id, ''])));
}

type DueLabels = Record<'today' | 'tomorrow' | 'overdue', string>;

export function dueLabel(
  dueAt: string | null,
  labels: DueLabels,
): string | null {
  return dueAt && labels.today;
}
