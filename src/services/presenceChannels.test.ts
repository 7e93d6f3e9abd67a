import { expect, test, vi } from 'vitest';

import { newPhone } from '../../test/phone';

async function start(name: string) {
  const phone = newPhone(name);
  const { subscribeToPresence } = await phone.start(
    () => import('./presenceChannels'),
  );
  return { phone, subscribeToPresence };
}

test('people see each other typing and online, also after a break', async () => {
  const amal = await start('amal');
  const omar = await start('omar');
  const chat = crypto.randomUUID();
  const [onTyping, onPresence] = [vi.fn(), vi.fn()];
  const watching = omar.subscribeToPresence(chat, 'omar', {
    onTyping,
    onPresence,
  });
  const present = () =>
    expect.poll(() => Object.keys(onPresence.mock.lastCall?.[0] ?? {}));

  const open = amal.subscribeToPresence(chat, 'amal', {});
  open.track();
  await present().toEqual(['amal']);
  open.sendTyping('typing');
  await vi.waitFor(() =>
    expect(onTyping).toHaveBeenCalledWith({ userId: 'amal', state: 'typing' }),
  );

  amal.phone.setOnline(false);
  await present().toEqual([]);
  amal.phone.setOnline(true);
  await present().toEqual(['amal']);

  // Whoever looks later sees who is there.
  const late = vi.fn();
  const second = omar.subscribeToPresence(chat, 'omar', { onPresence: late });
  expect(Object.keys(late.mock.lastCall?.[0] ?? {})).toEqual(['amal']);
  second.unsubscribe();
  second.unsubscribe();
  open.unsubscribe();
  await present().toEqual([]);
  watching.unsubscribe();
});
