import { expect, test } from 'vitest';

import { together } from './together';

test('whoever asks meanwhile is served by the next run, also after a failure', async () => {
  const runs: string[][] = [];
  const ask = together(async (names: string[]) => {
    runs.push(names);
    if (names.includes('wrong')) throw new Error('No');
    return names.length;
  });
  const first = ask('first');
  await Promise.resolve();
  const others = [ask('wrong'), ask('second')];
  await expect(first).resolves.toBe(1);
  for (const other of others) await expect(other).rejects.toThrow('No');
  await expect(ask('third')).resolves.toBe(1);
  expect(runs).toEqual([['first'], ['wrong', 'second'], ['third']]);
});
