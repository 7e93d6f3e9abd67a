import { expect, test } from 'vitest';

import { decideRoute, type GuardState } from './routeGuard';

const ready = {
  isPrepared: true,
  isProfileLoaded: true,
  needsSetup: false,
  needsPhone: false,
  restoreOffer: 'none' as const,
  findFriendsPending: false,
};
const isNew = { ...ready, needsSetup: true, findFriendsPending: true };
const isSetUp = { ...ready, findFriendsPending: true };
const isOffered = { ...ready, restoreOffer: 'pending' as const };
const late = { isInside: true, account: isOffered };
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
  [
    'backup looked for',
    {
      segments: ['(auth)', 'verify'],
      account: { ...ready, restoreOffer: 'unknown' },
    },
    'wait',
  ],
  [
    'set up, with a backup',
    {
      segments: ['(auth)', 'profile-setup'],
      account: { ...isSetUp, restoreOffer: 'pending' },
    },
    { goTo: '/restore-backup' },
  ],
  [
    'with a backup, by a link to a chat',
    { segments: ['(app)', 'conversation', '[id]'], account: isOffered },
    { goTo: '/restore-backup' },
  ],
  ['restoring', { ...late, segments: ['(auth)', 'restore-backup'] }, 'stay'],
  [
    'restore declined',
    { segments: ['(auth)', 'restore-backup'], account: ready },
    { goTo: '/chats' },
  ],
  [
    'backup found while writing',
    { ...late, segments: ['(app)', 'conversation', '[id]'] },
    'stay',
  ],
  [
    'backup found during a call',
    { ...late, isInACall: true, segments: ['(app)', '(tabs)', 'chats'] },
    'stay',
  ],
  [
    'backup found later',
    { ...late, segments: ['(app)', '(tabs)', 'chats'] },
    { goTo: '/restore-backup' },
  ],
  ['inside', { segments: ['(app)', 'profile'], account: ready }, 'stay'],
];

test.each(cases)('%s', (_name, state, decision) => {
  const usual: GuardState = {
    isStarted: true,
    segments: [],
    isInside: false,
    isInACall: false,
    account: null,
  };
  expect(decideRoute({ ...usual, ...state })).toEqual(decision);
});
