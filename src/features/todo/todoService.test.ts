/*
 * Changes tasks on two phones that share a chat, while the network is cut or loses requests and
 * answers at chosen points. A change is kept on its own phone first and sent in the background, so
 * what the other phone sees is polled for. The tests build on one another: the first four clear
 * their tasks away because whole lists are compared, and the block set in the fifth stays.
 */
import { expect, test, vi } from 'vitest';

import { twoInChat } from '../../../test/chatPhone';

const { amal, omar, chat } = await twoInChat({
  with: () => [
    import('../../database/dao/todosDao'),
    import('../../store/dialogs'),
    import('../../sync/todos'),
    import('../people/blockService'),
    import('./todoService'),
  ],
});
type Phone = typeof amal;

const open = async ({ app }: Phone) =>
  (await app.listTodos()).open.map(({ title }) => title);
const done = async ({ app }: Phone) =>
  (await app.listTodos()).done.map(({ title }) => title);
const badge = async ({ app }: Phone, messageId: string) =>
  (await app.readTasksOfMessages([messageId])).get(messageId);

const forOmar = { assigneeId: omar.userId, conversationId: chat };

test('what both sides change without a network holds for both', async () => {
  const messageId = await omar.send(chat, 'The boat leaks');
  const about = { ...forOmar, messageId };
  const task = (await amal.app.addTodo('Mend the boat', null, about))!;
  await expect.poll(() => open(omar)).toEqual(['Mend the boat']);
  const mark = { id: task.id, assigneeId: omar.userId, done: false };
  expect(await badge(amal, messageId)).toMatchObject(mark);
  expect(await badge(omar, messageId)).toMatchObject(mark);
  // Omar's phone already holds the task, so the second one fails before anything is inserted, and
  // the error carries the task that is there.
  await expect(omar.app.addTodo('Again', null, { messageId })).rejects.toEqual(
    expect.objectContaining({ existing: expect.objectContaining(mark) }),
  );

  const day = '2030-01-01T09:00:00.000Z';
  // Each side changes a different field while offline. Neither change may overwrite the other when
  // both are sent.
  amal.setOnline(false);
  omar.setOnline(false);
  await amal.app.renameTodo(task.id, 'Mend the red boat');
  await omar.app.setTodoDue(task.id, day);
  amal.setOnline(true);
  omar.setOnline(true);
  for (const { app } of [amal, omar])
    await expect
      .poll(async () => (await app.listTodos()).open)
      .toMatchObject([{ title: 'Mend the red boat', dueAt: day }]);

  // Withdrawn on one side and ticked off on the other.
  omar.setOnline(false);
  await omar.app.setTodoDone(task.id, true);
  expect(await badge(omar, messageId)).toMatchObject({ done: true });
  // Omar received this task and did not give it, so he has nothing to withdraw. For Amal it is
  // true only because the server has learned of it within the time allowed.
  expect(await omar.app.unassignTodo(task.id)).toBe(false);
  expect(await amal.app.unassignTodo(task.id)).toBe(true);
  omar.setOnline(true);
  // The withdrawal wins over the tick that was made offline: the task does not come back as a
  // completed one.
  await expect.poll(() => done(omar)).toEqual([]);
  expect([await open(omar), await open(amal), await done(amal)]).toEqual([
    [],
    [],
    [],
  ]);
});

test('a task of a message that waits follows it to where it is sent', async () => {
  amal.setOnline(false);
  const message = (await amal.write(chat, 'Bring the lamp'))!;
  const about = { ...forOmar, messageId: message.id };
  await amal.app.addTodo('Bring the lamp', null, about);
  amal.setOnline(true);
  // Looked up by its text, since the message may get another id when it is sent. The task has to
  // be found under that new id on both phones.
  const sent = await vi.waitUntil(async () =>
    (await omar.read(chat)).find(({ content }) => content === 'Bring the lamp'),
  );
  await expect.poll(() => badge(omar, sent.id)).toBeTruthy();
  expect(await badge(amal, sent.id)).toBeTruthy();
  // Its screen may still know it as it was.
  expect(await amal.app.findMessageTask(message.id)).toBeTruthy();
  const [task] = (await amal.app.listTodos()).open;
  await amal.app.deleteTodo(task!.id);
  await expect.poll(() => open(omar)).toEqual([]);
});

test('a task whose answer was lost stays as it was changed since', async () => {
  let requests = 0;
  // The first request about tasks reaches the server but its answer does not come back, and later
  // ones do not even arrive. So the server has the task while Amal's phone must still take it for
  // unsent.
  amal.setFate((url) => {
    if (!/v1\/todos/.test(url)) return 'arrives';
    requests += 1;
    return requests === 1 ? 'loses its answer' : 'is lost';
  });
  amal.setOnline(false);
  const { id } = (await amal.app.addTodo('Pain', null, forOmar))!;
  await amal.app.renameTodo(id, 'Paint');
  amal.setOnline(true);
  await expect.poll(() => open(omar)).toEqual(['Paint']);
  await omar.app.renameTodo(id, 'Paint it');
  await omar.app.setTodoDone(id, true);
  await omar.app.syncTodos();
  amal.setFate(() => 'arrives');
  // Amal's phone now sends again what the server already has. Omar's newer title and tick must
  // survive that.
  await amal.app.syncTodos();
  expect([await done(amal), await done(omar)]).toEqual([
    ['Paint it'],
    ['Paint it'],
  ]);
  expect(await amal.app.clearCompletedTodos()).toBe(1);
  await expect.poll(() => done(omar)).toEqual([]);
});

test('a phone that was away fetches all that was added meanwhile', async () => {
  const now = new Date().toISOString();
  // By default Supabase returns at most 1,000 rows at once, so 1,200 take more than one request.
  // All rows share one `created_at`, which therefore cannot tell by itself where a page ended.
  const many = Array.from({ length: 1_200 }, (_, index) => ({
    id: crypto.randomUUID(),
    owner_id: amal.userId,
    title: `Page ${index}`,
    created_at: now,
  }));
  await amal.app.supabase.from('todos').insert(many);
  await amal.app.syncTodos();
  expect((await amal.app.listTodos()).open).toHaveLength(many.length);
  // The rows are marked and not removed, so a phone can still learn from them that the tasks are
  // gone.
  await amal.app.supabase
    .from('todos')
    .update({ deleted_at: now })
    .eq('owner_id', amal.userId);
  await amal.app.syncTodos();
  expect(await open(amal)).toEqual([]);
});

test('a refused task leaves the list with a word, and the others go', async () => {
  await omar.app.blockUser(amal.userId);
  amal.setOnline(false);
  // The zero and the lone half of a character are dropped from the title, which leaves "Mine".
  await amal.app.addTodo('Mi\0ne\ud83d');
  // Stands between two tasks of Amal's own, so its refusal must not hold up the one behind it.
  await amal.app.addTodo('Yours', null, forOmar);
  await amal.app.addTodo('Mine, too');
  amal.setOnline(true);
  await amal.app.syncTodos();
  expect(await open(amal)).toEqual(['Mine, too', 'Mine']);
  const told = () => amal.app.useDialogStore.getState().queue;
  expect(told()).toMatchObject([
    { title: 'Could not add the task.', message: 'Yours' },
  ]);
  // A refused task is not tried again, so a second run adds no second dialog.
  await amal.app.syncTodos();
  expect(told()).toHaveLength(1);
  expect(await amal.app.isAnyTodoUnsent()).toBe(false);
  expect(await open(omar)).toEqual([]);
});

test('what the network has lost is sent again by itself', async () => {
  // Nothing else asks for it.
  amal.app.stopSyncEngine();
  let lost = 0;
  amal.setFate((url) => {
    if (lost > 0 || !/v1\/todos/.test(url)) return 'arrives';
    lost += 1;
    return 'is lost';
  });
  await amal.app.addTodo('Call');
  await expect.poll(() => amal.app.isAnyTodoUnsent()).toBe(false);
  // Shows that a request really was lost, and that the task did not simply get through at the
  // first try.
  expect(lost).toBe(1);
});

test('what is taken back while it leaves stays away', async () => {
  const [{ added }] = await Promise.all([
    amal.app.takeUnsentTodos(amal.userId),
    amal.app.addTodo('Added just then'),
  ]);
  for (const { id } of added) {
    await amal.app.deleteTodo(id);
    // The phone has to remember the deletion, because the task may still reach the server.
    // `findMessageTask` relies on this to ignore a copy found there.
    expect(await amal.app.isTodoDeleted(id)).toBe(true);
  }
});
