import { expect, test } from 'vitest';

import { actOnItem, liveItem, refreshItem } from './liveItems';

type List = Record<string, boolean>;

/** Answers are given by hand, in any order. */
function slowServer(list: List) {
  const asked: (() => Promise<void>)[] = [];
  function answer(take: () => List): Promise<List> {
    return new Promise((resolve, reject) => {
      asked.push(async () => {
        try {
          resolve(take());
        } catch (error) {
          reject(error as Error);
        }
        // Until all that waits for it has run.
        await new Promise((done) => setTimeout(done));
      });
    });
  }
  return {
    list,
    asked,
    /** What the server has at that time arrives only with the answer. */
    read: () => {
      const then = { ...list };
      return answer(() => then);
    },
    set: (name: string, isDone: boolean) => () => {
      list[name] = isDone;
      const then = { ...list };
      return answer(() => then);
    },
    refuse: () =>
      answer(() => {
        throw new Error('No network');
      }),
  };
}

const tick = (name: string, isDone: boolean) => (list: List) => ({
  ...list,
  [name]: isDone,
});

test('a tick shows at once, and no answer that knows nothing of it undoes it', async () => {
  const server = slowServer({ milk: false, bread: false });
  const item = liveItem<List>('list');
  void refreshItem(item, server.read);
  void refreshItem(item, server.read);
  expect(server.asked).toHaveLength(1);
  await server.asked[0]?.();
  expect(item.shown).toEqual({ milk: false, bread: false });

  void refreshItem(item, server.read);
  const act = (name: string) =>
    actOnItem(item, server.set(name, true), server.read, tick(name, true));
  const ticks = [act('milk'), act('bread')];
  const ticked = { milk: true, bread: true };
  expect(item.shown).toEqual(ticked);
  // The newer answer first, then that to the first tick and to the read before it.
  for (const place of [3, 2, 1]) {
    await server.asked[place]?.();
    expect(item.shown).toEqual(ticked);
  }
  await Promise.all(ticks);

  // Two at once leave in doubt which answer is the newer one.
  expect(server.asked).toHaveLength(5);
  server.list.milk = false;
  await server.asked[4]?.();
  expect(item.shown).toEqual(ticked);
  void refreshItem(item, server.read);
  await server.asked[5]?.();
  expect(item.shown).toEqual({ milk: false, bread: true });
});

test('what failed is taken back, and the item read anew', async () => {
  const server = slowServer({ milk: false });
  const item = liveItem<List>('other list');
  void refreshItem(item, server.read);
  await server.asked[0]?.();
  const act = actOnItem(item, server.refuse, server.read, tick('milk', true));
  const failure = expect(act).rejects.toThrow('No network');
  expect(item.shown).toEqual({ milk: true });
  await server.asked[1]?.();
  await failure;
  expect(item.shown).toEqual({ milk: false });
  expect(server.asked).toHaveLength(3);
});
