import { readDueTodos } from '../../database/dao/todosDao';
import type { Todo } from '../../database/records';
import { subscribeToLanguage, t } from '../../i18n';
import { notifications } from '../../platform/notifications';
import type { ScheduledNotification } from '../../platform/notifications.types';
import { otherAccounts } from '../../services/accountSlots';
import { useChatLockStore } from '../../services/chatLock';
import { readLockedChats } from '../../services/lockedChats';
import { type PushRecord, trayDataOf } from '../../services/pushRecords';
import { requireStill, signedInUserId } from '../../services/signedInUser';
import { onAppInFront } from '../../services/visibleChat';
import { watchTodos } from '../../sync/todos';
import { coalesced } from '../../utils/coalesced';
import { cutWhole } from '../../utils/cutWhole';
import { useNotificationChoices } from '../notifications/notificationChoices';
import { getShowMessageText } from '../notifications/privacy';

const LONGEST = 140;
const NUDGE_HOUR = 9;
/** Phones limit alarms, for all accounts and reminders together. */
const MOST_DUE = 50;
/** These all come at once. */
const MOST_NUDGES = 10;
/** Of these, what nobody else's tasks can take from one's own. */
const OWN_SHARE = 0.8;

type Reminder = PushRecord & { kind: 'task'; taskId: string };

const isReminder = (record: PushRecord): record is Reminder =>
  record.kind === 'task';

function nextNudge(now: Date): Date {
  const nudge = new Date(now);
  nudge.setHours(NUDGE_HOUR, 0, 0, 0);
  if (nudge <= now) nudge.setDate(nudge.getDate() + 1);
  return nudge;
}

/** Who looks at the phone learns no more from it than from other notifications. */
async function newWriter(): Promise<(todo: Todo) => string> {
  const locked = await readLockedChats().catch(() => null);
  const isShown = getShowMessageText();
  return ({ title, conversationId: chat }) =>
    isShown && (chat === null || (locked && !locked.has(chat)))
      ? cutWhole(title, LONGEST)
      : '';
}

type Dated = { todo: Todo; due: Date };

/** One's own first, then those of each giver in turn: nobody's many keep out the rest. */
function chooseInTurn(dated: Dated[], userId: string, most: number): Dated[] {
  const counts = new Map<string, number>();
  const placed = dated.map((one) => {
    const { ownerId } = one.todo;
    const count = (counts.get(ownerId) ?? 0) + 1;
    counts.set(ownerId, count);
    const ahead = ownerId === userId ? most * OWN_SHARE : 0;
    return { one, place: Math.max(0, count - ahead) };
  });
  return placed
    .sort((a, b) => a.place - b.place)
    .slice(0, most)
    .map(({ one }) => one);
}

/** Of open tasks on the user's own list, the soonest first. */
async function compose(
  todos: Todo[],
  recipientId: string,
  now: Date,
): Promise<ScheduledNotification[]> {
  const bodyOf = await newWriter();
  const reminderOf = (todo: Todo, prefix: string, title: string, at: Date) => ({
    identifier: `${prefix}:${todo.id}`,
    title,
    body: bodyOf(todo),
    data: { kind: 'task', taskId: todo.id, recipientId } satisfies Reminder,
    channel: 'messages',
    at,
  });
  const dated = todos.flatMap((todo) =>
    todo.dueAt === null ? [] : { todo, due: new Date(todo.dueAt) },
  );
  const coming = dated.filter(({ due }) => due > now);
  const latestMissed = dated.filter(({ due }) => due <= now).reverse();
  return [
    ...chooseInTurn(coming, recipientId, MOST_DUE).map(({ todo, due }) =>
      reminderOf(todo, 'todo', t('reminder', 'task'), due),
    ),
    ...chooseInTurn(latestMissed, recipientId, MOST_NUDGES).map(({ todo }) =>
      reminderOf(
        todo,
        'todonudge',
        t('reminder', 'taskStillOpen'),
        nextNudge(now),
      ),
    ),
  ];
}

const isSame = (a: ScheduledNotification, b: ScheduledNotification) =>
  a.title === b.title && a.body === b.body && a.at.getTime() === b.at.getTime();

/**
 * Makes what waits and what stands in the tray true to these tasks. Other accounts'
 * stays; that of accounts that have left this phone goes. Null: nobody is signed in.
 */
export async function reconcileReminders(
  todos: Todo[],
  userId: string | null,
): Promise<void> {
  const now = new Date();
  const others = otherAccounts().map((account) => account.userId);
  const isOwn = (record: PushRecord): record is Reminder =>
    isReminder(record) && !others.includes(record.recipientId ?? '');
  const open = new Set(todos.map(({ id }) => id));
  const isOpen = ({ recipientId, taskId }: Reminder) =>
    recipientId === userId && open.has(taskId);
  const wanted = new Map(
    (userId === null ? [] : await compose(todos, userId, now)).map((one) => [
      one.identifier,
      one,
    ]),
  );
  for (const known of await notifications.listScheduledAsync()) {
    const { identifier, data, at } = known;
    if (!isOwn(data)) continue;
    const next = wanted.get(identifier);
    // Its time has come, and it is only being posted.
    const isComing = at <= now && isOpen(data);
    if (isComing || (next && isSame(next, known))) wanted.delete(identifier);
    else if (!next) await notifications.cancelScheduledAsync(identifier);
  }
  for (const { at, ...reminder } of wanted.values()) {
    // The next person on this phone has nothing to do with it.
    if (userId !== null) requireStill(userId);
    await notifications.scheduleAsync(reminder, at);
  }
  for (const shown of await notifications.listAsync()) {
    const record = trayDataOf(shown);
    if (isOwn(record) && !isOpen(record))
      await notifications.dismissAsync(shown.request.identifier);
  }
}

/** One run at a time, whoever asks. */
const bringUpToDate = coalesced(async () => {
  const userId = signedInUserId();
  const todos = userId === null ? [] : await readDueTodos(userId);
  if (signedInUserId() === userId) await reconcileReminders(todos, userId);
});

const refresh = () =>
  bringUpToDate().catch((error: unknown) =>
    console.warn('[todo] Could not bring the reminders up to date:', error),
  );

/** After a sign-out nobody is reminded for the account any more. */
export async function removeLeftTodoReminders(): Promise<void> {
  if (signedInUserId() === null) await refresh();
}

/** Keeps reminders true to the tasks until the returned function is called. */
export function followTodoReminders(userId: string): () => void {
  // At once: the next moment another account may be open, or none.
  const look = async () => {
    if (signedInUserId() === userId) await refresh();
  };
  void look();
  const stops = [
    watchTodos(() => void look()),
    useChatLockStore.subscribe(({ locked }, before) => {
      if (locked !== before.locked) void look();
    }),
    useNotificationChoices.subscribe(({ settings }, { settings: before }) => {
      if (settings?.preview !== before?.preview) void look();
    }),
    subscribeToLanguage(() => void look()),
    onAppInFront(() => void look()),
  ];
  return () => stops.forEach((stop) => stop());
}
