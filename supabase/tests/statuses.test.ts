import { randomUUID } from 'node:crypto';

import { beforeAll, expect, test } from 'vitest';

import { sql } from '../../backend/sql';
import { openChat, write } from './chats';
import { ownServer } from '../../test/ownServer';
import {
  done,
  keepContact,
  type Person,
  refused,
  signUp,
} from '../../test/people';
import { runJob } from '../../test/runJob';

const { database, url } = await ownServer();

type Wish = { status?: string; members?: Person[]; [other: string]: unknown };

const post = (
  { client }: Person,
  { members = [], media_path = null, ...others }: Wish = {},
) =>
  client.rpc('post_status', {
    status: randomUUID(),
    kind: media_path ? 'image' : 'text',
    content: 'Good morning',
    audience: 'everyone',
    members: members.map(({ id }) => id),
    media_path,
    ...others,
  });

const files = ({ client }: Person) => client.storage.from('status-media');

/** Answers the photo's name, or nothing when it was refused. */
async function upload(person: Person, folder = person.id) {
  const photo = new TextEncoder().encode('A photo');
  const { data } = await files(person).upload(
    `${folder}/${randomUUID()}.jpg`,
    photo,
    { contentType: 'image/jpeg' },
  );
  return data?.path;
}

const block = ({ client }: Person, other: Person) =>
  done(client.from('blocked_users').insert({ blocked_id: other.id }));

const befriend = async (one: Person, other: Person) => {
  await keepContact(one, other);
  await keepContact(other, one);
};

const view = ({ id, client }: Person, status_id: string) =>
  refused(
    client
      .from('status_views')
      .upsert(
        { status_id, viewer_id: id },
        { onConflict: 'status_id,viewer_id', ignoreDuplicates: true },
      ),
  );

const heart = ({ id, client }: Person, status_id: string) =>
  refused(
    client
      .from('status_reactions')
      .insert({ status_id, user_id: id, emoji: '❤️' }),
  );

type Shared = { status: string; file: string };
type Way = (who: Person, shared: Shared) => Promise<boolean>;

/** By whatever somebody may learn of a status. */
const ways: Record<string, Way> = {
  list: async ({ client }, { status }) =>
    (await done(client.from('statuses').select('id'))).some(
      ({ id }) => id === status,
    ),
  row: async ({ client }, { status }) =>
    (await done(client.from('statuses').select('kind').eq('id', status)))
      .length > 0,
  view: async (who, { status }) => (await view(who, status)) === 'not refused',
  heart: async (who, { status }) =>
    (await heart(who, status)) === 'not refused',
  poll: async ({ client }, { status }) =>
    (await done(client.rpc('get_status_poll', { target_status: status })))
      .length > 0,
  vote: async ({ client }, { status }) =>
    (await refused(
      client.rpc('vote_status_poll', { target_status: status, choice: 1 }),
    )) === 'not refused',
  file: async (who, { file }) => !(await files(who).download(file)).error,
  link: async (who, { file }) =>
    !(await files(who).createSignedUrl(file, 60)).error,
  links: async (who, { file }) =>
    (await done(files(who).createSignedUrls([file], 60))).some(
      ({ signedUrl }) => signedUrl,
    ),
};

/** Who was told since the last time, as often as they were. */
async function told(): Promise<string[]> {
  const rows = await database.run<{ topic: string }>(
    sql`delete from public.told returning topic`,
  );
  return rows.map(({ topic }) => topic.replace('inbox:', '')).sort();
}

const ids = (...people: Person[]) => people.map(({ id }) => id).sort();

let amal: Person, omar: Person, stranger: Person;
beforeAll(async () => {
  await database.run(sql`
    create table public.told (topic text);
    create function public.note() returns trigger language plpgsql security definer as $$
    begin
      insert into public.told values (new.topic);
      return null;
    end $$;
    create trigger note after insert on realtime.messages
      for each row when (new.event = 'status_ping') execute function public.note()`);
  amal = await signUp('Amal', url);
  omar = await signUp('Omar', url);
  stranger = await signUp('Sami', url);
  await befriend(amal, omar);
});

test('lets those read whom the author chose and who know the author', async () => {
  const author = await signUp('Author', url);
  const people = {
    contact: await signUp('Contact', url),
    friend: await signUp('Friend', url),
    answerer: await signUp('Answerer', url),
    beginner: await signUp('Beginner', url),
    silent: await signUp('Silent', url),
    admirer: await signUp('Admirer', url),
    blocker: await signUp('Blocker', url),
    blocked: await signUp('Blocked', url),
    stranger,
  };
  type Name = keyof typeof people;
  const { contact, friend, answerer, beginner, silent } = people;
  for (const each of [contact, friend, people.blocker, people.blocked])
    await befriend(author, each);
  await keepContact(people.admirer, author);
  for (const each of [answerer, beginner, silent])
    await keepContact(author, each);
  await openChat(beginner, author);
  const chat = await openChat(author, answerer);
  await done(write(answerer, chat));
  await done(write(author, await openChat(author, silent)));
  await block(people.blocker, author);
  await block(author, people.blocked);
  const befriendClosely = (friend_id: string) =>
    done(author.client.from('close_friends').upsert({ friend_id }));
  await befriendClosely(friend.id);

  const everybody = Object.values(people);
  const cases: [audience: string, members: Person[], readers: Name[]][] = [
    ['everyone', [], ['contact', 'friend', 'answerer', 'beginner']],
    ['close_friends', [], ['friend']],
    ['only', [contact, silent], ['contact']],
    [
      'only',
      everybody,
      ['contact', 'friend', 'answerer', 'beginner', 'admirer'],
    ],
    ['except', [contact, stranger], ['friend', 'answerer', 'beginner']],
  ];
  for (const [audience, members, readers] of cases) {
    await told();
    const shared = { status: randomUUID(), file: (await upload(author)) ?? '' };
    await done(
      post(author, {
        status: shared.status,
        media_path: shared.file,
        audience,
        members,
        poll_question: 'Tea?',
        poll_options: ['Yes', 'No'],
      }),
    );
    const expected = readers.map((name) => people[name]);
    expect(await told(), audience).toEqual(ids(author, ...expected));
    // Who comes to the list later reads what is shared later.
    if (audience === 'close_friends') await befriendClosely(contact.id);

    for (const [way, works] of Object.entries(ways)) {
      const found: string[] = [];
      for (const [name, person] of Object.entries(people))
        if (await works(person, shared)) found.push(name);
      expect(found, `${audience}, by ${way}`).toEqual(readers);
    }

    const rows = async ({ client }: Person, table: string) =>
      (await done(client.from(table).select().eq('status_id', shared.status)))
        .length;
    for (const table of ['status_views', 'status_reactions']) {
      expect(await rows(author, table)).toBe(readers.length);
      expect(await rows(expected[0] ?? author, table)).toBe(1);
    }
  }
});

test('counts nobody among the close friends who is no contact any more, or is blocked', async () => {
  const [author, former] = [
    await signUp('Author', url),
    await signUp('Former', url),
  ];
  await befriend(author, former);
  await befriend(author, omar);
  const friends = [{ friend_id: former.id }, { friend_id: omar.id }];
  await done(author.client.from('close_friends').upsert(friends));
  await done(write(former, await openChat(former, author)));
  const share = async () => {
    const status = randomUUID();
    await done(post(author, { status, audience: 'close_friends' }));
    return status;
  };
  const reads = (who: Person, status: string) =>
    ways.row?.(who, { status, file: '' });

  const before = await share();
  expect(await reads(former, before)).toBe(true);
  await told();
  await done(
    author.client.from('contacts').delete().eq('contact_user_id', former.id),
  );
  expect(await told()).toEqual([former.id]);
  for (const status of [before, await share()]) {
    expect(await reads(former, status)).toBe(false);
    expect(await reads(omar, status)).toBe(true);
  }

  await block(author, omar);
  for (const wish of [
    { audience: 'close_friends' },
    { audience: 'only', members: [omar] },
  ])
    expect(await refused(post(author, wish))).toBe('STAT1');
});

test('takes a request once, whenever and how often it comes', async () => {
  const status = randomUUID();
  await told();
  const twice = await Promise.all([
    refused(post(amal, { status })),
    refused(post(amal, { status })),
  ]);
  expect(twice).toEqual(['not refused', 'not refused']);
  expect(await told()).toEqual(ids(amal, omar));

  const read = () =>
    done<object>(
      amal.client.from('statuses').select('*').eq('id', status).single(),
    );
  const before = await read();
  await view(omar, status);
  await done(post(amal, { status, content: 'Good evening' }));
  expect(await read()).toEqual({ ...before, content: 'Good evening' });
  expect(await told()).toEqual(ids(amal, omar));
  // Those who lose it hear of that, too.
  await done(post(amal, { status, audience: 'except', members: [omar] }));
  expect(await told()).toEqual(ids(amal, omar));
  expect(await ways.row?.(omar, { status, file: '' })).toBe(false);
  await done(post(amal, { status, audience: 'except', members: [omar] }));
  expect(await told()).toEqual([]);
  expect(await refused(post(omar, { status }))).toBe(
    "This status can't be changed.",
  );

  await done(post(amal, { status }));
  await told();
  await done(omar.client.from('statuses').delete().eq('id', status));
  await done(omar.client.rpc('withdraw_status', { status }));
  expect(await told()).toEqual([]);
  await done(amal.client.from('statuses').delete().eq('id', status));
  expect(await told()).toEqual(ids(amal, omar));
  const [late, early] = [randomUUID(), randomUUID()];
  await done(post(amal, { status: late }));
  for (const withdrawn of [late, early])
    await done(amal.client.rpc('withdraw_status', { status: withdrawn }));
  expect(await ways.row?.(amal, { status: late, file: '' })).toBe(false);
  for (const withdrawn of [status, late, early])
    expect(await refused(post(amal, { status: withdrawn }))).toBe(
      'This status was deleted.',
    );
});

test('a block looks like a deleted status to whom it keeps out', async () => {
  const author = await signUp('Author', url);
  await befriend(author, omar);
  const ends = {
    deleted: (id: string) =>
      done(author.client.from('statuses').delete().eq('id', id)),
    blocked: () => block(author, omar),
  };
  const found = [];
  for (const end of Object.values(ends)) {
    const status = randomUUID();
    await done(post(author, { status }));
    await view(omar, status);
    await heart(omar, status);
    await end(status);
    const rows = (table: string) =>
      done(omar.client.from(table).select().eq('status_id', status));
    found.push([
      await rows('status_views'),
      await rows('status_reactions'),
      await view(omar, status),
      await heart(omar, status),
      await refused(post(omar, { status })),
    ]);
  }
  expect(found[1]).toEqual(found[0]);
});

test('refuses what no phone sends', async () => {
  const own = await upload(amal);
  const others = await upload(omar);
  expect(await upload(amal, omar.id)).toBeUndefined();
  const sticker = { type: 'text', value: 'Hi', x: 0.5, y: 0.5 };
  const wishes: Wish[] = [
    { kind: 'story' },
    { content: '' },
    { content: 'a'.repeat(1001) },
    { audience: 'all' },
    { audience: null },
    { audience: 'only' },
    { audience: 'only', members: [{ ...stranger, id: randomUUID() }] },
    { kind: 'image' },
    { kind: 'text', media_path: own },
    { media_path: others },
    { media_path: `${amal.id}/../${others}` },
    { media_path: `${amal.id}/${randomUUID()}.jpg` },
    { media_path: own, overlays: Array(21).fill(sticker) },
    { media_path: own, overlays: [{ ...sticker, value: 'a'.repeat(20000) }] },
    { media_path: own, overlays: {} },
    { poll_options: 'Yes' },
  ];
  // A broken rule of the table, or words.
  for (const [place, wish] of wishes.entries())
    expect(await refused(post(amal, wish)), `wish ${place}`).toMatch(
      /^23|^STAT1$|^Please|any more\.$/,
    );
  await done(
    post(amal, { media_path: own, overlays: Array(20).fill(sticker) }),
  );
});

test('keeps nothing of a status that is over, changed or deleted', async () => {
  const author = await signUp('Author', url);
  await befriend(author, omar);
  const share = async (status = randomUUID()) => {
    const file = (await upload(author)) ?? '';
    await done(post(author, { status, media_path: file }));
    await view(omar, status);
    await heart(omar, status);
    return { status, file };
  };
  const first = await share();
  const changed = await share(first.status);
  expect(
    await refused(
      post(author, { status: first.status, media_path: first.file }),
    ),
  ).toBe('This photo or video is not here any more.');
  const deleted = await share();
  await done(author.client.from('statuses').delete().eq('id', deleted.status));
  const kept = await share();
  const unshared = await upload(author);
  await runJob('storage and media requests', url);
  const stored = await files(author).list(author.id);
  expect(stored.data?.map(({ name }) => `${author.id}/${name}`).sort()).toEqual(
    [changed.file, kept.file, unshared].sort(),
  );

  await told();
  await database.run(sql`
    update public.statuses set expires_at = now();
    update private.withdrawn_statuses set withdrawn_at = now() - interval '25 hours';
    update storage.objects set created_at = now() - interval '25 hours'`);
  for (const works of Object.values(ways))
    expect(await works(omar, kept)).toBe(false);
  for (const job of [
    'delete expired statuses',
    'clear leftovers',
    'storage and media requests',
  ])
    await runJob(job, url);
  expect(await told()).toEqual([]);
  const left = await database.dump();
  for (const trace of [first, changed, deleted, kept].flatMap(Object.values))
    expect(left).not.toContain(trace);
  expect(left).not.toContain(unshared);

  const last = await share();
  await share();
  await told();
  await done(author.client.rpc('delete_own_account'));
  expect(await told()).toEqual(ids(author, omar));
  await runJob('storage and media requests', url);
  const rest = await database.dump();
  for (const trace of Object.values(last)) expect(rest).not.toContain(trace);
});
