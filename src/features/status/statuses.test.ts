import { randomUUID } from 'node:crypto';

import { expect, test, vi } from 'vitest';

import { sql } from '../../../backend/sql';
import { newChatPhone } from '../../../test/chatPhone';
import { ownServer } from '../../../test/ownServer';
import { done, keepContact, signUp } from '../../../test/people';
import { shareStatus } from '../../../test/shareStatus';

const { database, url } = await ownServer();

const newPhoneOf = (name: string) =>
  newChatPhone(name, {
    url,
    with: () => [
      import('./StatusService'),
      import('./statusAnswers'),
      import('./statusFeed'),
      import('./tab/feedStore'),
      import('../../media/autoDownload'),
      import('../../services/avatarLinks'),
      import('../../services/statusChanges'),
      import('../../services/statusPictures'),
      import('../../database/dao/phoneContactsDao'),
    ],
  });

type Phone = Awaited<ReturnType<typeof newPhoneOf>>;

/** Two who keep each other as contacts; the first has a phone. */
async function friends(name: string) {
  const amal = await newPhoneOf(name);
  const omar = await signUp('Omar', url);
  await keepContact(amal.person, omar);
  await keepContact(omar, amal.person);
  return { amal, omar };
}

/** What of statuses this phone asks for from now on. */
function noteRequests(phone: Phone): string[] {
  const requests: string[] = [];
  phone.setFate((address) => {
    const { pathname } = new URL(address);
    if (/status|profiles|avatars/.test(pathname)) requests.push(pathname);
    return 'arrives';
  });
  return requests;
}

test('what somebody shares is there to be watched and answered until it is deleted', async () => {
  const { amal, omar } = await friends('amal');
  const { app, userId } = amal;
  await app.savePhoneContact({ userId: omar.id, phone: '', name: 'Omar K.' });
  const stop = app.StatusService.init();
  const load = vi.fn();
  app.StatusService.subscribe(load);
  await vi.waitUntil(() => app.RealtimeManager.isInboxActive());
  const heard = async () => {
    await vi.waitUntil(() => load.mock.calls.length > 0);
    load.mockClear();
  };
  await heard();

  const star = { type: 'emoji', value: '⭐', x: 0.2, y: 2 };
  const photo = await shareStatus(omar, {
    kind: 'image',
    content: 'The harbour',
    overlays: [star, 'nonsense'],
  });
  await heard();
  const text = await shareStatus(omar, {
    kind: 'text',
    content: 'Good evening',
  });
  await heard();
  const listed = {
    authorId: omar.id,
    authorName: 'Omar K.',
    statuses: [{ id: text }, { id: photo }],
    unseen: 2,
  };
  expect(await app.getStatusAuthors(userId)).toMatchObject([listed]);
  expect(app.getCachedStatusesForAuthor(omar.id)).toBeNull();
  await app.warmStatuses([omar.id]);
  const watched = app.getCachedStatusesForAuthor(omar.id);
  expect(watched).toMatchObject([
    { id: photo, authorName: 'Omar K.', overlays: [{ value: '⭐', y: 1 }] },
    { id: text, content: 'Good evening', mediaUrl: null, overlays: [] },
  ]);
  expect(await app.getStatusesForAuthor(omar.id)).toEqual(watched);
  const picture = await fetch(watched?.[0]?.mediaUrl ?? '');
  expect(await picture.text()).toBe('A file');

  for (let times = 0; times < 2; times += 1) {
    await app.markStatusSeen(photo);
    await app.recordStatusView(photo);
    // As after an answer that got lost.
    expect(await app.toggleStatusReaction(photo, false)).toBe(true);
  }
  expect(await app.getStatusAuthors(userId)).toMatchObject([
    { ...listed, unseen: 1 },
  ]);
  expect(await app.getStatusReactions([photo, text])).toEqual(
    new Map([[photo, { count: 1, mine: true }]]),
  );
  expect(
    await done(omar.client.from('status_views').select('status_id, viewer_id')),
  ).toEqual([{ status_id: photo, viewer_id: userId }]);
  expect(await app.toggleStatusReaction(photo, true)).toBe(false);
  expect(await app.getStatusLikers(photo)).toEqual(new Set());

  // An answer that was given before the status went must not bring it back.
  const late = amal.holdAnswers(/statuses/);
  const loading = app.getStatusesForAuthor(omar.id);
  await vi.waitUntil(() => late.held() > 0);
  await done(omar.client.from('statuses').delete().in('id', [photo, text]));
  await heard();
  late.release();
  await loading;
  expect(app.getCachedStatusesForAuthor(omar.id)).toBeNull();
  expect(await app.getStatusAuthors(userId)).toEqual([]);
  stop();
  for (let times = 0; times < 3; times += 1) app.statusesChanged();
  await expect.poll(() => load.mock.calls.length).toBe(1);
});

test('what is kept is over after a day, also without a network, and goes with the account', async () => {
  const { amal, omar } = await friends('dana');
  const { app } = amal;
  await shareStatus(omar, { kind: 'text', content: 'For a day' });
  await app.getStatusAuthors(amal.userId);
  const kept = () => app.getCachedStatusesForAuthor(omar.id)?.length ?? null;
  amal.setOnline(false);
  await expect(app.getStatusesForAuthor(omar.id)).rejects.toThrow();
  expect(kept()).toBe(1);

  const now = Date.now();
  const clock = vi.spyOn(Date, 'now').mockReturnValue(now + 86_500_000);
  expect(kept()).toBeNull();
  clock.mockRestore();
  expect(kept()).toBe(1);
  await app.supabase.auth.signOut({ scope: 'local' });
  await expect.poll(kept).toBeNull();
});

test('whoever first opens the tab finds its rows there, and soon what came unannounced', async () => {
  const { amal, omar } = await friends('nour');
  await shareStatus(omar, { kind: 'text', content: 'Good morning' });
  await shareStatus(amal.person, { kind: 'text', content: 'My own' });
  const { app } = amal;
  const end = app.StatusService.init();
  const requests = noteRequests(amal);
  const stop = app.awaitStatusFeed();
  const feed = app.useStatusFeed.getState;
  await expect.poll(feed).toMatchObject({
    mine: [{ content: 'My own' }],
    authors: [{ authorName: 'Omar', unseen: 1 }],
    state: 'known',
  });
  stop();
  end();
  expect(requests.filter((path) => path.endsWith('/statuses'))).toHaveLength(1);

  await shareStatus(omar, { kind: 'text', content: 'Good evening' });
  const leave = app.followStatusFeed();
  expect(feed()).toMatchObject({ authors: [{ unseen: 1 }], state: 'known' });
  await expect.poll(feed).toMatchObject({ authors: [{ unseen: 2 }] });
  leave();
});

test('each status leaves its author’s ring when it ends, also without a network', async () => {
  const { amal, omar } = await friends('zeina');
  const { app } = amal;
  const old = await shareStatus(omar, { kind: 'text', content: 'Old' });
  await shareStatus(omar, { kind: 'text', content: 'New' });
  await database.run(sql`
    update public.statuses set expires_at = now() + interval '1 hour'
      where id = ${old}::uuid`);
  await app.loadStatusFeed();
  amal.setOnline(false);
  const rings = () =>
    app.useStatusFeed
      .getState()
      .authors.map(({ statuses, unseen }) => [
        statuses.map(({ content }) => content),
        unseen,
      ]);

  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
  const stop = app.followStatusFeed();
  expect(rings()).toEqual([[['New', 'Old'], 2]]);
  vi.advanceTimersByTime(2 * 3_600_000);
  expect(rings()).toEqual([[['New'], 1]]);
  vi.advanceTimersByTime(23 * 3_600_000);
  expect(rings()).toEqual([]);
  stop();
  vi.useRealTimers();
});

test('what was watched while the clock was wrong stays watched', async () => {
  const { amal, omar } = await friends('hala');
  const { app } = amal;
  const statuses = [
    await shareStatus(omar, { kind: 'text', content: 'One' }),
    await shareStatus(omar, { kind: 'text', content: 'Two' }),
  ];
  const days = [-3, 0];
  for (const [place, status] of statuses.entries()) {
    const time = Date.now() + (days[place] ?? 0) * 24 * 3_600_000;
    vi.useFakeTimers({ toFake: ['Date'], now: time });
    // Hears what the server's clock says.
    await app.getStatusAuthors(amal.userId);
    await app.markStatusSeen(status);
    vi.useRealTimers();
  }
  expect(await app.getStatusAuthors(amal.userId)).toMatchObject([
    { unseen: 0 },
  ]);
});

test('the photos of several answered statuses come in one request, and no others', async () => {
  const { amal, omar } = await friends('lina');
  const statuses = [
    await shareStatus(omar, { kind: 'image' }),
    await shareStatus(omar, { kind: 'image' }),
    await shareStatus(omar, { kind: 'video' }),
    await shareStatus(omar, { kind: 'text', content: 'No picture' }),
    randomUUID(),
    '0-0'.padEnd(36, '-'),
  ];
  const requests = noteRequests(amal);
  const ask = () => Promise.all(statuses.map(amal.app.getStatusThumbnail));
  const links = await ask();
  const link = expect.stringContaining(`/status-media/${omar.id}/`);
  expect(links).toEqual([link, link, null, null, null, null]);
  expect(await ask()).toEqual(links);
  expect(requests).toEqual([
    '/rest/v1/statuses',
    '/storage/v1/object/sign/status-media',
  ]);
});

/** So many who know the phone's owner, each with a picture and a shared photo. */
const makeFriends = (owner: string, count: number) =>
  database.run(sql`
    create temp table friend as
      select gen_random_uuid() as id from generate_series(1, ${count}::int);
    insert into auth.users (id, aud, role)
      select id, 'authenticated', 'authenticated' from friend;
    update private.profiles p set display_name = 'Friend', avatar_url = p.id || '/avatar-1.jpg'
      from friend where friend.id = p.id;
    insert into public.contacts (owner_user_id, contact_user_id)
      select ${owner}::uuid, id from friend union all select id, ${owner}::uuid from friend;
    insert into storage.objects (bucket_id, name)
      select 'avatars', id || '/avatar-1.jpg' from friend
      union all select 'status-media', id || '/a.jpg' from friend;
    insert into public.statuses (id, author_id, kind, content, media_path, audience)
      select gen_random_uuid(), id, 'image', '', id || '/a.jpg', 'everyone' from friend;
    insert into public.status_views (status_id, viewer_id)
      select s.id, f.id from public.statuses s, friend f where s.author_id = ${owner}::uuid;
    drop table friend`);

test('the first photo is opened ahead, when photos may come by themselves', async () => {
  const { amal, omar } = await friends('nour');
  const { app } = amal;
  const photo = await shareStatus(omar, { kind: 'image' });
  await shareStatus(omar, { kind: 'image' });
  const opened: string[] = [];
  class Picture {
    set src(address: string) {
      opened.push(address);
    }
  }
  vi.stubGlobal('Image', Picture);
  const { setPolicy } = app.useAutoDownloadStore.getState();
  setPolicy('photos', 'never');
  await app.warmStatuses([omar.id]);
  expect(opened).toEqual([]);

  setPolicy('photos', 'always');
  await app.warmStatuses([omar.id]);
  await app.warmStatuses([omar.id]);
  const [first] = app.getCachedStatusesForAuthor(omar.id) ?? [];
  expect(first?.id).toBe(photo);
  expect(opened).toEqual([first?.mediaUrl]);
  vi.unstubAllGlobals();
});

test('a hundred people who share or have watched take six requests', async () => {
  const amal = await newPhoneOf('rima');
  const { app, userId } = amal;
  const mine = await shareStatus(amal.person, {
    kind: 'image',
    content: 'My own',
  });
  await makeFriends(userId, 100);

  let requests = noteRequests(amal);
  const [own, authors] = await Promise.all([
    app.getMyStatuses(userId),
    app.getStatusAuthors(userId),
  ]);
  await app.warmStatuses(authors.map(({ authorId }) => authorId));
  const drawAll = (people: { avatarUrl: string | null }[]) =>
    Promise.all(people.map(({ avatarUrl }) => app.resolveAvatarUrl(avatarUrl)));
  expect(await drawAll(authors)).not.toContain(null);
  expect(own).toMatchObject([{ id: mine }]);
  expect(authors).toHaveLength(100);
  expect(requests).toHaveLength(6);

  // A start later: nothing is known but what lies on the phone.
  await amal.reopen();
  requests = noteRequests(amal);
  const again = amal.app;
  const [, viewers] = await Promise.all([
    again.getStatusesForAuthor(userId),
    again.getStatusViewers(mine),
    again.getStatusLikers(mine),
  ]);
  await Promise.all(
    viewers.map(({ avatarUrl }) => again.resolveAvatarUrl(avatarUrl)),
  );
  expect(viewers).toHaveLength(100);
  expect(viewers[0]).toMatchObject({ name: 'Friend' });
  expect(requests).toHaveLength(6);
});
