import {
  confirmTodos,
  isAnyTodoUnsent,
  mergeTodos,
  noteTodosKnown,
  readTodoCursor,
  removeTodos,
  takeUnsentTodos,
  type TodoFields,
  type WholeTodo,
} from '../database/dao/todosDao';
import { t } from '../i18n';
import { chatsChanged } from '../services/chatChanges';
import { isChatHidden } from '../services/lockedChats';
import { isCurrentlyOnline } from '../services/networkMonitor';
import { RealtimeManager } from '../services/RealtimeManager';
import { serverNow } from '../services/serverClock';
import { inReadersWords } from '../services/serverWords';
import { requireStill, signedInUserId } from '../services/signedInUser';
import { supabase } from '../services/supabase';
import { showAlert } from '../store/dialogs';
import { useToastStore } from '../store/toasts';
import { chunksOf, idChunksOf } from '../utils/chunksOf';
import { coalesced } from '../utils/coalesced';
import { restInFront } from '../utils/restInFront';
import { retryDelay } from '../utils/retryDelay';
import { flag, nullable, type Row, rowShape, text } from '../utils/rowShape';

const BATCH = 200;
const PAGE = 500;
/** What was stored just before the last answer may only be seen after it. */
const LOOK_BEHIND_MS = 15_000;
const DAY_MS = 24 * 60 * 60_000;
const WITHOUT_TABLE_MS = 10 * 60_000;
/** Others decide how often something changes. */
const REST_MS = 2_000;

const remoteTodo = rowShape('task', {
  id: text,
  owner_id: text,
  assignee_id: nullable(text),
  title: text,
  done: flag,
  due_at: nullable(text),
  created_at: text,
  updated_at: text,
  completed_at: nullable(text),
  deleted_at: nullable(text),
  conversation_id: nullable(text),
  message_id: nullable(text),
  chat_title: nullable(text),
});

type Refusal = { code?: string; message: string };

const listeners = new Set<() => void>();

/**
 * Calls when tasks of this phone have changed, for whatever reason: here, at the
 * other party of a task, or on another phone of the account. Returns what ends it.
 */
export function watchTodos(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** `chats`: of each of them the one that shows it beside a message, if any does. */
export function todosChanged(chats: (string | null)[]): void {
  if (chats.length === 0) return;
  for (const listener of [...listeners]) listener();
  chatsChanged(chats.filter((chat) => chat !== null));
}

/** The server takes no such task from this person; another try can't help. */
const isRefusal = ({ code = '' }: Refusal) =>
  /^(2[23]...|42501|P0001)$/.test(code);

/** Its tables are those of an earlier time. */
const isWithoutTable = ({ code = '' }: Refusal) =>
  code === 'PGRST205' || code === '42P01';

/** `reason`: in words that people read, where there are any. */
type Refused = WholeTodo & { reason: string | null };

/** What the server says to people, and not to programs. */
const IN_WORDS = 'P0001';

/** Those that are refused, one by one. */
async function add(todos: WholeTodo[], userId: string): Promise<Refused[]> {
  // A task that is there already, since an answer was lost, may be ticked off there.
  const { data, error, status } = await supabase
    .from('todos')
    .upsert(todos, { onConflict: 'id', ignoreDuplicates: true })
    .select('id');
  requireStill(userId);
  if (!error) {
    const added = new Set(data.map(({ id }) => id));
    await noteTodosKnown(todos.map(({ id }) => id));
    await confirmTodos(
      todos
        .filter(({ id }) => added.has(id))
        .map((fields) => ({ id: fields.id, fields })),
    );
    return [];
  }
  if (status === 401 || !isRefusal(error)) throw error;
  if (todos.length === 1) {
    const reason =
      error.code === IN_WORDS ? inReadersWords(error.message) : null;
    return todos.map((todo) => ({ ...todo, reason }));
  }
  const half = Math.ceil(todos.length / 2);
  const refused = [];
  for (const part of chunksOf(todos, half))
    refused.push(...(await add(part, userId)));
  return refused;
}

async function giveUp(refused: Refused[]): Promise<void> {
  if (refused.length === 0) return;
  todosChanged(await removeTodos(refused.map(({ id }) => id)));
  const words = [];
  for (const { title, conversation_id: chat, deleted_at } of refused)
    if (!deleted_at && !(chat && (await isChatHidden(chat)))) words.push(title);
  const reasons = new Set(refused.map(({ reason }) => reason));
  // It may still say that they were added.
  useToastStore.getState().hide();
  showAlert(
    t('chat', 'addTaskFailed'),
    [words.join('\n'), ...reasons].filter(Boolean).join('\n\n'),
  );
}

/** Tasks that change in the same way go together, as when many are cleared away. */
async function change(
  changed: { id: string; fields: Partial<TodoFields> }[],
  userId: string,
): Promise<void> {
  const alike = new Map<string, string[]>();
  for (const { id, fields } of changed) {
    const values = JSON.stringify(fields);
    const ids = alike.get(values);
    if (ids) ids.push(id);
    else alike.set(values, [id]);
  }
  for (const [values, all] of alike) {
    const fields: Partial<TodoFields> = JSON.parse(values);
    for (const ids of idChunksOf(all)) {
      const { data, error } = await supabase
        .from('todos')
        .update(fields)
        .in('id', ids)
        .select('id');
      requireStill(userId);
      if (error) {
        if (!isRefusal(error)) throw error;
        console.warn('[todo] Could not send a task:', error.message);
        continue;
      }
      const known = new Set(data.map(({ id }) => id));
      await confirmTodos(
        ids.filter((id) => known.has(id)).map((id) => ({ id, fields })),
      );
      // The server has none that this person may change.
      todosChanged(await removeTodos(ids.filter((id) => !known.has(id))));
    }
  }
}

async function push(userId: string): Promise<void> {
  if (!(await isAnyTodoUnsent())) return;
  const { added } = await takeUnsentTodos(userId);
  const refused = [];
  for (const batch of chunksOf(added, BATCH))
    refused.push(...(await add(batch, userId)));
  await giveUp(refused);
  // Also of those that were there already.
  await change((await takeUnsentTodos(userId)).changed, userId);
}

/** Times are compared as texts. */
const inUtc = (time: string | null) => time && new Date(time).toISOString();

const toWhole = (row: Row<typeof remoteTodo>): WholeTodo => ({
  ...row,
  assignee_id: row.assignee_id ?? row.owner_id,
  due_at: inUtc(row.due_at),
  created_at: inUtc(row.created_at) ?? '',
  completed_at: inUtc(row.completed_at),
});

async function pull(userId: string): Promise<void> {
  const cursor = await readTodoCursor(userId);
  let since = cursor
    ? new Date(Date.parse(cursor) - LOOK_BEHIND_MS).toISOString()
    : new Date(0).toISOString();
  // A new phone has nothing to remove but what is deleted while it fetches the rest.
  const deletedSince = cursor
    ? since
    : new Date(serverNow().getTime() - DAY_MS).toISOString();
  // To the end, as the newest come last.
  for (let isFull = true; isFull;) {
    const { data, error } = await supabase
      .from('todos')
      .select()
      // Two may share a time.
      .gte('updated_at', since)
      .or(`owner_id.eq.${userId},assignee_id.eq.${userId}`)
      .or(`deleted_at.is.null,updated_at.gte.${deletedSince}`)
      .order('updated_at')
      .limit(PAGE);
    requireStill(userId);
    if (error) throw error;
    const rows = remoteTodo.readAll(data);
    const reached = rows.at(-1)?.updated_at ?? since;
    isFull = data.length === PAGE && reached !== since;
    since = reached;
    if (rows.length > 0)
      todosChanged(await mergeTodos(userId, rows.map(toWhole), since));
  }
}

let pausedUntil = 0;
let failures = 0;
let nextTry: ReturnType<typeof setTimeout> | undefined;

/**
 * Sends and fetches tasks once, and once more for what has changed meanwhile.
 * Whoever asks while it runs waits for that. Never fails: as long as the connection
 * stays, it tries again by itself.
 */
export const syncTodos = coalesced(async () => {
  const userId = signedInUserId();
  if (!userId || !isCurrentlyOnline() || Date.now() < pausedUntil) return;
  clearTimeout(nextTry);
  try {
    await push(userId);
    await pull(userId);
    failures = 0;
  } catch (error) {
    if (isWithoutTable(error as Refusal))
      pausedUntil = Date.now() + WITHOUT_TABLE_MS;
    else if (isCurrentlyOnline() && signedInUserId() === userId) {
      console.warn('[todo] Sync failed:', error);
      failures += 1;
      nextTry = setTimeout(() => void syncTodos(), retryDelay(failures));
    }
  }
});

const SOON_MS = 1_500;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Several changes in a row leave together. */
export function scheduleTodoSync(delayMs = SOON_MS): void {
  timer ??= setTimeout(() => {
    timer = undefined;
    void syncTodos();
  }, delayMs);
}

/** Asks the server nothing where it knows all. Never fails. */
export async function sendTodos(): Promise<void> {
  if (await isAnyTodoUnsent().catch(() => false)) await syncTodos();
}

/** Fetches what others change, until the returned function is called. */
export function followTodos(): () => void {
  const look = coalesced(async () => {
    await syncTodos();
    await restInFront(REST_MS);
  });
  return RealtimeManager.subscribeToInboxEvent('todo', () => void look());
}
