import type { SqlRunner } from '../../platform/sqlite.types';
import { getDatabase } from '../client';
import type { MessageTask, Todo } from '../records';

/**
 * What the server doesn't know yet, as bits of `dirty`. A new task goes up whole;
 * of others only the fields that were changed here, so that what somebody else has
 * changed meanwhile holds as well.
 */
const NEW = 1;
const TITLE = 2;
const DONE = 4;
const DUE = 8;
const DELETED = 16;
/** The trigger that follows a message to its new id knows this number. */
const MESSAGE = 32;
/** Of a new one: a request with it has left, whose answer may be lost. */
const TRIED = 64;

const ASSIGNEE = 'COALESCE(assignee_id, owner_id)';

const TODO = `id, title, done, due_at AS dueAt, created_at AS createdAt,
  updated_at AS updatedAt, completed_at AS completedAt, owner_id AS ownerId,
  ${ASSIGNEE} AS assigneeId, conversation_id AS conversationId,
  message_id AS messageId, chat_title AS chatTitle`;

type TodoRow = Omit<Todo, 'done'> & { done: number };

const toTodo = ({ done, ...row }: TodoRow): Todo => ({
  ...row,
  done: done === 1,
});

const MESSAGE_TASK = `id, message_id AS messageId, owner_id AS ownerId,
  ${ASSIGNEE} AS assigneeId, done`;

type MessageTaskRow = Omit<MessageTask, 'done'> & { done: number };

const toMessageTask = ({ done, ...row }: MessageTaskRow): MessageTask => ({
  ...row,
  done: done === 1,
});

/** Open ones by their day and then the newest first, done ones the last first. */
export async function readTodos(userId: string): Promise<Todo[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<TodoRow>(
    `SELECT ${TODO} FROM todos
     WHERE (owner_id = ? OR assignee_id = ?) AND deleted_at IS NULL
     ORDER BY done, CASE done WHEN 0 THEN COALESCE(due_at, '9999') END,
       CASE done WHEN 0 THEN created_at ELSE completed_at END DESC, rowid DESC`,
    [userId, userId],
  );
  return rows.map(toTodo);
}

/** Open ones on the user's own list that have a day, the soonest first. */
export async function readDueTodos(userId: string): Promise<Todo[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<TodoRow>(
    `SELECT ${TODO} FROM todos
     WHERE ${ASSIGNEE} = ? AND deleted_at IS NULL AND done = 0
       AND due_at IS NOT NULL
     ORDER BY due_at`,
    [userId],
  );
  return rows.map(toTodo);
}

/** By message; absent where nobody made it a task. */
export async function readTasksOfMessages(
  messageIds: string[],
): Promise<Map<string, MessageTask>> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<MessageTaskRow>(
    `SELECT ${MESSAGE_TASK} FROM todos
     WHERE message_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
     ORDER BY created_at DESC`,
    [JSON.stringify(messageIds)],
  );
  return new Map(rows.map((row) => [row.messageId, toMessageTask(row)]));
}

/** A message that has just left is still asked for by the id under which it waited. */
const CURRENT_ID = `COALESCE((
  SELECT m.id FROM conversations AS c CROSS JOIN messages AS m
    ON m.conversation_id = c.id AND m.client_message_id = ?), ?)`;

export async function readCurrentId(messageId: string): Promise<string> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ id: string }>(
    `SELECT ${CURRENT_ID} AS id`,
    [messageId, messageId],
  );
  return row?.id ?? messageId;
}

export async function isTodoDeleted(id: string): Promise<boolean> {
  const db = await getDatabase();
  const row = await db.getFirstAsync(
    'SELECT 1 FROM todos WHERE id = ? AND deleted_at IS NOT NULL',
    [id],
  );
  return row !== null;
}

export async function insertTodo(todo: Todo): Promise<Todo> {
  const db = await getDatabase();
  await db.runAsync(
    `INSERT INTO todos (id, title, due_at, created_at, updated_at, owner_id,
       assignee_id, conversation_id, chat_title, message_id, dirty)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ${CURRENT_ID}, ${NEW})`,
    [
      todo.id,
      todo.title,
      todo.dueAt,
      todo.createdAt,
      todo.updatedAt,
      todo.ownerId,
      todo.assigneeId,
      todo.conversationId,
      todo.chatTitle,
      todo.messageId,
      todo.messageId,
    ],
  );
  return todo;
}

const now = () => new Date().toISOString();

export async function writeTodoTitle(id: string, title: string): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `UPDATE todos SET title = ?, updated_at = ?, dirty = dirty | ${TITLE}
     WHERE id = ?`,
    [title, now(), id],
  );
}

export async function writeTodoDone(id: string, done: boolean): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `UPDATE todos SET done = ?, completed_at = ?, updated_at = ?,
       dirty = dirty | ${DONE}
     WHERE id = ?`,
    [done, done ? now() : null, now(), id],
  );
}

export async function writeTodoDue(
  id: string,
  dueAt: string | null,
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `UPDATE todos SET due_at = ?, updated_at = ?, dirty = dirty | ${DUE}
     WHERE id = ?`,
    [dueAt, now(), id],
  );
}

/** Which ones, of those that the user has. */
const SELECTIONS = {
  one: 'id = ?',
  given: 'id = ? AND owner_id = ?',
  completed: `done = 1 AND ? IN (owner_id, ${ASSIGNEE})`,
};

/** Where a task stands beside a message, if it does. */
const CHAT =
  'CASE WHEN message_id IS NOT NULL THEN conversation_id END AS chat';
type Chat = { chat: string | null };

/** Of each the chat that shows it. What never left this phone goes without a trace. */
export async function markTodosDeleted(
  which: keyof typeof SELECTIONS,
  values: string[],
): Promise<(string | null)[]> {
  const meant = `deleted_at IS NULL AND ${SELECTIONS[which]}`;
  const db = await getDatabase();
  return db.withTransactionAsync(async (tx) => {
    const removed = await tx.getAllAsync<Chat>(
      `DELETE FROM todos WHERE dirty & ${NEW | TRIED} = ${NEW} AND ${meant}
       RETURNING ${CHAT}`,
      values,
    );
    const marked = await tx.getAllAsync<Chat>(
      `UPDATE todos SET deleted_at = ?, updated_at = ?, dirty = dirty | ${DELETED}
       WHERE ${meant} RETURNING ${CHAT}`,
      [now(), now(), ...values],
    );
    return [...removed, ...marked].map(({ chat }) => chat);
  });
}

export async function readChatOfTodo(id: string): Promise<string | null> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<Chat>(
    `SELECT ${CHAT} FROM todos WHERE id = ?`,
    [id],
  );
  return row?.chat ?? null;
}

/** As the server's table names them. */
export type TodoFields = {
  title: string;
  done: boolean;
  due_at: string | null;
  completed_at: string | null;
  deleted_at: string | null;
  message_id: string | null;
};

export type WholeTodo = TodoFields & {
  id: string;
  owner_id: string;
  assignee_id: string;
  created_at: string;
  updated_at: string;
  conversation_id: string | null;
  chat_title: string | null;
};

type UnsentRow = Omit<WholeTodo, 'done'> & { done: number; dirty: number };

/** Nothing that is deleted needs anything else. */
function changedFields(row: UnsentRow): Partial<TodoFields> {
  const { dirty, title, due_at, completed_at, deleted_at, message_id } = row;
  if (dirty & DELETED) return { deleted_at };
  return {
    ...(dirty & TITLE && { title }),
    ...(dirty & DONE && { done: row.done === 1, completed_at }),
    ...(dirty & DUE && { due_at }),
    ...(dirty & MESSAGE && { message_id }),
  };
}

type UnsentTodos = {
  added: WholeTodo[];
  changed: { id: string; fields: Partial<TodoFields> }[];
};

/**
 * What the server is to learn, the oldest first. From here on it may have it: of a new
 * task only later changes are news to it then, and mustn't undo those of others.
 */
export async function takeUnsentTodos(userId: string): Promise<UnsentTodos> {
  const db = await getDatabase();
  await db.runAsync(
    `UPDATE todos SET dirty = ${NEW | TRIED}
     WHERE dirty <> 0 AND dirty & ${NEW | TRIED} = ${NEW}`,
  );
  // One that was added just now isn't marked, and waits for the next time.
  const rows = await db.getAllAsync<UnsentRow>(
    `SELECT id, owner_id, ${ASSIGNEE} AS assignee_id, title, done, due_at,
       created_at, updated_at, completed_at, deleted_at, conversation_id,
       message_id, chat_title, dirty
     FROM todos WHERE dirty <> 0 AND dirty & ${NEW | TRIED} <> ${NEW}
       AND ? IN (owner_id, ${ASSIGNEE})
     ORDER BY created_at`,
    [userId],
  );
  return {
    added: rows
      .filter(({ dirty }) => dirty & NEW)
      .map(({ dirty, done, ...row }) => ({ ...row, done: done === 1 })),
    changed: rows
      .filter(({ dirty }) => !(dirty & NEW))
      .map((row) => ({ id: row.id, fields: changedFields(row) })),
  };
}

export async function isAnyTodoUnsent(): Promise<boolean> {
  const db = await getDatabase();
  const row = await db.getFirstAsync(
    'SELECT 1 FROM todos WHERE dirty <> 0 LIMIT 1',
  );
  return row !== null;
}

export async function isTodoUnsent(id: string): Promise<boolean> {
  const db = await getDatabase();
  const row = await db.getFirstAsync(
    'SELECT 1 FROM todos WHERE dirty <> 0 AND id = ?',
    [id],
  );
  return row !== null;
}

/** The server has them, perhaps changed since: what was changed here is still to go. */
export async function noteTodosKnown(ids: string[]): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `UPDATE todos SET dirty = dirty & ~${NEW | TRIED}
     WHERE id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(ids)],
  );
}

/**
 * The server took these values. Whatever was changed here since then waits on;
 * what is deleted on both sides is gone.
 */
export async function confirmTodos(
  sent: { id: string; fields: Partial<TodoFields> }[],
): Promise<void> {
  const db = await getDatabase();
  const is = (column: keyof TodoFields) =>
    `json_type(sent.value, '$.fields.${column}') IS NOT NULL
     AND todos.${column} IS sent.value ->> '$.fields.${column}'`;
  const settled = (
    [
      ['title', TITLE],
      ['completed_at', DONE],
      ['due_at', DUE],
      ['deleted_at', DELETED],
      ['message_id', MESSAGE],
    ] as const
  ).map(([column, bit]) => `CASE WHEN ${is(column)} THEN ${bit} ELSE 0 END`);
  await db.withTransactionAsync(async (tx) => {
    await tx.runAsync(
      `UPDATE todos SET dirty = dirty & ~(${settled.join(' | ')})
       FROM json_each(?) AS sent WHERE todos.id = sent.value ->> '$.id'`,
      [JSON.stringify(sent)],
    );
    await tx.runAsync(
      `DELETE FROM todos WHERE deleted_at IS NOT NULL
         AND dirty & ${NEW | DELETED} = 0
         AND id IN (SELECT value ->> '$.id' FROM json_each(?))`,
      [JSON.stringify(sent)],
    );
  });
}

/** Of each the chat that showed it. */
export async function removeTodos(ids: string[]): Promise<(string | null)[]> {
  const db = await getDatabase();
  const removed = await db.getAllAsync<Chat>(
    `DELETE FROM todos WHERE id IN (SELECT value FROM json_each(?))
     RETURNING ${CHAT}`,
    [JSON.stringify(ids)],
  );
  return removed.map(({ chat }) => chat);
}

/**
 * In a backup. New ones go up as ever, since the server takes each once. Of others it
 * may know more by now: all that it has is fetched anew.
 */
export async function settleRestoredTodos(db: SqlRunner): Promise<void> {
  await db.execAsync(`
    UPDATE todo_sync_state SET pulled_at = '1970-01-01T00:00:00.000Z'
      WHERE EXISTS (SELECT 1 FROM todos WHERE dirty <> 0 AND dirty & ${NEW} = 0);
    UPDATE todos SET dirty = (dirty & ${NEW}) * ${NEW | TRIED} WHERE dirty <> 0`);
}

/** Null before the first answer of the server. */
export async function readTodoCursor(userId: string): Promise<string | null> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ pulled_at: string }>(
    'SELECT pulled_at FROM todo_sync_state WHERE owner_id = ?',
    [userId],
  );
  return row?.pulled_at ?? null;
}

const kept = (column: string, bit: number) =>
  `${column} = CASE WHEN todos.dirty & ${bit}
     THEN todos.${column} ELSE excluded.${column} END`;

/**
 * Takes over a page of the server, and how far it reaches. A field that was changed
 * here and hasn't left yet stays as it is. Of each task that looks different now the chat that shows it.
 */
export async function mergeTodos(
  userId: string,
  rows: WholeTodo[],
  pulledAt: string,
): Promise<(string | null)[]> {
  const alive = rows.filter((row) => row.deleted_at === null);
  const gone = rows.filter((row) => row.deleted_at !== null);
  const db = await getDatabase();
  return db.withTransactionAsync(async (tx) => {
    const merged = await tx.getAllAsync<Chat>(
      `INSERT INTO todos (id, owner_id, assignee_id, title, done, due_at,
         created_at, updated_at, completed_at, conversation_id, message_id,
         chat_title, dirty)
       SELECT value ->> 'id', value ->> 'owner_id', value ->> 'assignee_id',
         value ->> 'title', value ->> 'done', value ->> 'due_at',
         value ->> 'created_at', value ->> 'updated_at',
         value ->> 'completed_at', value ->> 'conversation_id',
         value ->> 'message_id', value ->> 'chat_title', 0
       FROM json_each(?) WHERE true
       ON CONFLICT (id) DO UPDATE SET
         ${kept('title', TITLE)}, ${kept('done', DONE)},
         ${kept('completed_at', DONE)}, ${kept('due_at', DUE)},
         ${kept('message_id', MESSAGE)},
         assignee_id = excluded.assignee_id,
         conversation_id = excluded.conversation_id,
         chat_title = excluded.chat_title, updated_at = excluded.updated_at,
         dirty = todos.dirty & ~${NEW | TRIED}
       WHERE todos.updated_at <> excluded.updated_at
       RETURNING ${CHAT}`,
      [JSON.stringify(alive)],
    );
    const removed = await tx.getAllAsync<Chat>(
      `DELETE FROM todos WHERE id IN (SELECT value FROM json_each(?))
       RETURNING ${CHAT}`,
      [JSON.stringify(gone.map(({ id }) => id))],
    );
    await tx.runAsync(
      `INSERT INTO todo_sync_state (owner_id, pulled_at) VALUES (?, ?)
       ON CONFLICT (owner_id) DO UPDATE SET pulled_at = excluded.pulled_at`,
      [userId, pulledAt],
    );
    return [...merged, ...removed].map(({ chat }) => chat);
  });
}
