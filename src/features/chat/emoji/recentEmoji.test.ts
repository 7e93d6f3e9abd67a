import { expect, test } from 'vitest';

import { newPhone } from '../../../../test/phone';

test('the picked emoji are remembered, newest first, by the phone', async () => {
  const phone = newPhone('recent-emoji');
  const start = () =>
    phone.start(async () => {
      const recents = await import('./recentEmoji');
      const { secureStore } = await import('../../../platform/secureStore');
      return { ...recents, secureStore };
    });

  const first = await start();
  const animals = [
    ...'🐶🐱🐭🐹🐰🦊🐻🐼🐨🐯🦁🐮🐷🐸🐵🐔🐧🐦🐤🦆🦅🦉🦇🐺🐗🐴🦄🐝🐛🦋🐌🐞🐜',
  ];
  expect(animals).toHaveLength(33);
  for (const animal of [...animals, '🐱']) first.rememberEmoji(animal);
  const kept = ['🐱', ...animals.slice(2).reverse()];
  await expect
    .poll(() => first.secureStore.getItemAsync('ovu_recent_emoji'))
    .toBe(JSON.stringify(kept));

  const second = await start();
  // Picked before the stored list has arrived.
  second.rememberEmoji('🐙');
  await second.loadRecentEmoji();
  expect(second.recentEmoji()).toEqual(['🐙', ...kept].slice(0, 32));

  await second.secureStore.setItemAsync('ovu_recent_emoji', '["🏳️‍🌈","🐙"]');
  const third = await start();
  await third.loadRecentEmoji();
  expect(third.recentEmoji()).toEqual(['🐙']);

  await third.secureStore.setItemAsync('ovu_recent_emoji', '{oops');
  const fourth = await start();
  await fourth.loadRecentEmoji();
  expect(fourth.recentEmoji()).toEqual([]);
});
