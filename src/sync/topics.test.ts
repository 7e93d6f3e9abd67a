import { expect, test } from 'vitest';

import { newPhone } from '../../test/phone';

const phone = newPhone('topics', { backendUrl: 'http://chat.example' });
const app = await phone.start(async () => ({
  ...(await import('../database/dao/topicsDao')),
  ...(await import('./topics')),
}));

test.each([
  ['#trip See you there', { topic: 'trip', body: 'See you there' }],
  ['#trip', { topic: 'trip', body: '' }],
  ['#رحلة\nنلتقي', { topic: 'رحلة', body: 'نلتقي' }],
  [' #trip late', null],
  ['#a#b c', null],
  [`#${'x'.repeat(33)} y`, null],
  [null, null],
])('tag of %j', (text, tag) => {
  expect(app.parseTopicTag(text)).toEqual(tag);
});

test.each([
  [' ##Beach  trip #1 ', 'Beach-trip-1'],
  ['# # ', null],
  ['x'.repeat(40), 'x'.repeat(32)],
])('name from %j', (typed, name) => {
  expect(app.normalizeTopicName(typed)).toBe(name);
});

test('topics are learnt from texts and keep their first spelling', async () => {
  const said = (content: string, second: number) => ({
    content,
    deletedAt: null,
    createdAt: `2099-03-10T09:00:0${second}.000Z`,
  });
  const learn = (...messages: ReturnType<typeof said>[]) =>
    app.rememberTopicsFromMessages('chat', messages);
  await app.addConversationTopic('chat', 'Food');
  expect(await learn(said('#Trip a', 1), said('#trip b', 3))).toBe(true);
  expect(await learn(said('#TRIP c', 2), said('plain', 5))).toBe(false);
  await app.setConversationTopicArchived('chat', 'TRIP', true);
  expect(await app.getConversationTopics('chat')).toMatchObject([
    { name: 'trip', lastUsedAt: said('', 3).createdAt },
    { name: 'Food', archivedAt: null },
  ]);
});
