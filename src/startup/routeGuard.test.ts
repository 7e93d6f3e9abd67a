import { expect, test } from 'vitest';

import { decideRoute, type GuardState } from './routeGuard';

const ready = {
  isPrepared: true,
  isProfileLoaded: true,
  needsSetup: false,
  needsPhone: false,
  findFriendsPending: false,
};
const isNew = { ...ready, needsSetup: true, findFriendsPending: true };
const isSetUp = { ...ready, findFriendsPending: true };
const withoutPhone = { ...isSetUp, needsPhone: true };
const cases: [string, Partial<GuardState>, ReturnType<typeof decideRoute>][] = [
  ['while starting', { isStarted: false }, 'wait'],
  [
    'signed out',
    { segments: ['(app)', '(tabs)', 'chats'] },
    { goTo: '/login' },
  ],
  ['signed out at the start', { segments: [] }, { goTo: '/login' }],
  ['signing in', { segments: ['(auth)', 'login'] }, 'stay'],
  [
    'data of another user',
    { segments: ['(auth)'], account: { ...ready, isPrepared: false } },
    'wait',
  ],
  [
    'profile on its way',
    { segments: ['(auth)'], account: { ...ready, isProfileLoaded: false } },
    'wait',
  ],
  [
    'just signed in',
    { segments: ['(auth)'], account: ready },
    { goTo: '/chats' },
  ],
  ['started', { segments: [], account: ready }, { goTo: '/chats' }],
  [
    'new since the last start',
    { segments: [], account: { ...isNew, isProfileLoaded: false } },
    { goTo: '/profile-setup' },
  ],
  ['new', { segments: ['(app)'], account: isNew }, { goTo: '/profile-setup' }],
  [
    'setting up',
    { segments: ['(auth)', 'profile-setup'], account: isNew },
    'stay',
  ],
  [
    'just set up',
    { segments: ['(auth)', 'profile-setup'], account: isSetUp },
    { goTo: '/find-friends?next=chats' },
  ],
  [
    'signed in with a password',
    { segments: ['(auth)', 'legacy-login'], account: withoutPhone },
    { goTo: '/link-phone' },
  ],
  [
    'confirming a first number',
    { segments: ['(auth)', 'verify'], account: withoutPhone },
    'stay',
  ],
  [
    'signed out while adding a number',
    { segments: ['(auth)', 'link-phone'] },
    { goTo: '/login' },
  ],
  ['inside', { segments: ['(app)', 'profile'], account: ready }, 'stay'],
];

test.each(cases)('%s', (_name, state, decision) => {
  const usual: GuardState = { isStarted: true, segments: [], account: null };
  expect(decideRoute({ ...usual, ...state })).toEqual(decision);
});
