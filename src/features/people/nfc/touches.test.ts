import { beforeAll, beforeEach, expect, test } from 'vitest';

import { type Person, signUp } from '../../../../test/people';
import { newPhone } from '../../../../test/phone';
import { signIn } from '../../../../test/signIn';
import { contactQrPayload } from '../contactLink';

const phone = newPhone('amal');
const app = await phone.start(async () => ({
  ...(await import('./nfcStore')),
  ...(await import('./touches')),
  ...(await import('../../auth/authService')),
  ...(await import('../contactsService')),
  ...(await import('../../../services/authStore')),
  ...(await import('../../../services/supabase')),
  ...(await import('../../../store/toasts')),
}));
const linkOf = ({ username }: Pick<Person, 'username'>) =>
  contactQrPayload(username, { via: 'nfc' });
const touch = () => app.useNfcStore.getState().touch;
const toast = () => app.useToastStore.getState().message;

const own = { username: 'amal.touches' };
let sara: Person;
let omar: Person;
beforeAll(async () => {
  await app.useAuthStore.getState().initialize();
  await signIn(app.supabase);
  await app.completeProfileSetup(own.username, 'Amal');
  await app.useAuthStore.getState().refreshProfile();
  sara = await signUp('sara');
  omar = await signUp('omar');
});

let now = 0;
beforeEach(() => {
  now += 60_000;
  app.forgetTouch();
  app.useToastStore.getState().hide();
});

test('phones that stay together are looked up now and then', async () => {
  const links: [link: string, after: number, isFollowed: boolean][] = [
    [linkOf(own), 0, false],
    ['https://wendral.app/u/sara', 0, false],
    [linkOf(sara), 0, true],
    [linkOf(sara), 14_999, false],
    [linkOf(sara), 15_000, true],
    [linkOf(omar), 15_001, true],
    [linkOf(sara), 15_002, true],
  ];
  for (const [link, after, isFollowed] of links) {
    app.forgetTouch();
    const done = app.followLink(link, now + after);
    expect([link, after, touch().phase === 'connecting']).toEqual([
      link,
      after,
      isFollowed,
    ]);
    await done;
  }

  // Who is on the screen isn't looked up, and can be as soon as they are gone.
  const found = touch();
  expect(found).toMatchObject({ phase: 'found', person: { id: sara.id } });
  await app.followLink(linkOf(sara), now + 40_000);
  expect(touch()).toBe(found);
  app.forgetTouch();
  await app.followLink(linkOf(sara), now + 40_001);
  expect(touch().phase).toBe('found');
});

test('the phone that touched last counts, whoever is found last', async () => {
  const slow = phone.holdAnswers(/search_profiles/);
  const earlier = [linkOf(sara), linkOf({ username: 'nobody.here' })].map(
    (link) => app.followLink(link, now),
  );
  await expect.poll(slow.held).toBe(2);
  phone.holdAnswers(/nothing more/);
  await app.followLink(linkOf(omar), now);
  const found = touch();
  expect(found).toMatchObject({ phase: 'found', person: { id: omar.id } });
  slow.release();
  await Promise.all(earlier);
  expect(touch()).toBe(found);
  expect(toast()).toBeNull();
});

test('who was found is added, and known the next time', async () => {
  await app.followLink(linkOf({ username: 'nobody.here' }), now);
  expect([touch().phase, toast()]).toEqual([
    'ready',
    'That contact could not be found.',
  ]);

  await app.followLink(linkOf(omar), now);
  expect(touch()).toMatchObject({ isSaved: false });
  phone.setOnline(false);
  expect(await app.addFoundPerson()).toBe(false);
  expect(toast()).toBe('Could not reach the server.');
  phone.setOnline(true);
  expect(await app.addFoundPerson()).toBe(true);
  expect(toast()).toBe('omar added to your contacts.');
  expect(touch()).toMatchObject({ isSaved: true });
  expect(await app.isContact(omar.id)).toBe(true);

  app.forgetTouch();
  await app.followLink(linkOf(omar), now + 15_000);
  expect(touch()).toMatchObject({ phase: 'found', isSaved: true });
});
