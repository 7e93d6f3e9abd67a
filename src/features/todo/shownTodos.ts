import { create } from 'zustand';

import { readTaskChats, type TaskChat } from '../../database/dao/taskChatsDao';
import type { Todo } from '../../database/records';
import { t } from '../../i18n';
import { requireUserId } from '../../services/signedInUser';
import { onSignOut } from '../../services/signOutHooks';
import { showToast } from '../../store/toasts';
import { meetPeople } from '../../sync/people';
import { coalesced } from '../../utils/coalesced';
import { reuseItems, reuseMap } from '../../utils/reuse';
import {
  clearCompletedTodos,
  deleteTodo,
  listTodos,
  renameTodo,
  setTodoDone,
  setTodoDue,
  todoPeopleNames,
} from './todoService';

type TodoList = {
  /** Nobody knows yet whether there are any. */
  isLoading: boolean;
  /** One that was just ticked off stays in its place for a moment, and the reverse. */
  open: Todo[];
  done: Todo[];
  /** By user. */
  names: Map<string, string>;
  chats: Map<string, TaskChat>;
  /** When they were read: from then on, what is due later isn't overdue. */
  readAt: number;
};

const UNKNOWN: TodoList = {
  isLoading: true,
  open: [],
  done: [],
  names: new Map(),
  chats: new Map(),
  readAt: 0,
};

/** The tasks as the tab shows them: a change is seen before it is written. */
export const useShownTodos = create<TodoList>()(() => UNKNOWN);

/** Nothing moves under the finger of somebody who ticks off several. */
const SETTLING_MS = 800;
let settledAt = 0;

/** What was read before the newest change is older than what is shown. */
let changes = 0;
let writing = 0;

const idOf = ({ id }: Todo) => id;

async function read(): Promise<void> {
  for (let rest; (rest = settledAt - performance.now()) > 0;)
    await new Promise((resolve) => setTimeout(resolve, rest));
  const before = changes;
  const readAt = Date.now();
  const { open, done } = await listTodos();
  const all = [...open, ...done];
  const chatIds = new Set(all.flatMap((todo) => todo.conversationId ?? []));
  const [names, chats] = await Promise.all([
    todoPeopleNames(all),
    readTaskChats([...chatIds], requireUserId()),
  ]);
  if (before !== changes || writing > 0) return;
  useShownTodos.setState((shown) => ({
    isLoading: false,
    open: reuseItems(shown.open, open, idOf),
    done: reuseItems(shown.done, done, idOf),
    names: reuseMap(shown.names, names),
    chats: reuseMap(shown.chats, chats),
    readAt,
  }));
  const people = all.flatMap(({ ownerId, assigneeId }) => [
    ownerId,
    assigneeId,
  ]);
  meetPeople([...new Set(people)]).catch(
    () => undefined, // Asked again with the next reading.
  );
}

/** Shows what the phone holds by now. Never fails. */
export const loadTodos = coalesced(() =>
  read().catch((error: unknown) => {
    console.warn('[todo] Could not read the tasks:', error);
    useShownTodos.setState({ isLoading: false });
  }),
);

onSignOut(() => {
  changes += 1;
  settledAt = 0;
  useShownTodos.setState(UNKNOWN);
});

/** `edit`: null where a task goes. */
async function change(
  edit: (todo: Todo) => Todo | null,
  write: () => Promise<unknown>,
): Promise<void> {
  changes += 1;
  writing += 1;
  const edited = (todos: Todo[]) => todos.flatMap((todo) => edit(todo) ?? []);
  useShownTodos.setState(({ open, done }) => ({
    open: edited(open),
    done: edited(done),
  }));
  try {
    await write();
  } catch (error) {
    console.warn('[todo] Could not change a task:', error);
    showToast(t('chat', 'saveFailed'), 'error');
  }
  writing -= 1;
  await loadTodos();
}

const only =
  (id: string, edit: (todo: Todo) => Todo | null) =>
  (todo: Todo): Todo | null =>
    todo.id === id ? edit(todo) : todo;

export function markDone({ id }: Todo, done: boolean): Promise<void> {
  settledAt = performance.now() + SETTLING_MS;
  return change(
    only(id, (todo) => ({ ...todo, done })),
    () => setTodoDone(id, done),
  );
}

export const setDue = ({ id }: Todo, due: Date | null): Promise<void> => {
  const dueAt = due && due.toISOString();
  return change(
    only(id, (todo) => ({ ...todo, dueAt })),
    () => setTodoDue(id, dueAt),
  );
};

export const rename = ({ id }: Todo, title: string): Promise<void> =>
  change(
    only(id, (todo) => ({ ...todo, title })),
    () => renameTodo(id, title),
  );

export const remove = ({ id }: Todo): Promise<void> =>
  change(
    only(id, () => null),
    () => deleteTodo(id),
  );

export const clearCompleted = (): Promise<void> =>
  change((todo) => (todo.done ? null : todo), clearCompletedTodos);
