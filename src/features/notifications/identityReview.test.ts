import { expect, test } from 'vitest';

import { newChatPhone } from '../../../test/chatPhone';

test('the decision is told under the name of its account', async () => {
  const { app, ...phone } = await newChatPhone('two accounts', {
    with: () => [
      import('../../platform/notifications.node'),
      import('../../services/accountSlots'),
    ],
  });
  app.rememberAccount({
    slot: '1',
    userId: 'work',
    username: 'work',
    displayName: 'Work',
    avatarUrl: null,
    phone: null,
  });
  const kind = 'identity_review';
  await phone.receivePush({ kind, outcome: 'approved' });
  await phone.receivePush({ kind, outcome: 'rejected', recipientId: 'work' });
  await phone.receivePush({ kind, outcome: 'approved', recipientId: 'gone' });
  const shown = await app.notifications.listAsync();
  expect(shown.map(({ request }) => request.content.title)).toEqual([
    'You are verified',
    'Your identity was not confirmed · Work',
  ]);
});
