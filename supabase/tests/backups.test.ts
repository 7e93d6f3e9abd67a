import { randomUUID } from 'node:crypto';

import { beforeAll, expect, test } from 'vitest';

import { sql } from '../../backend/sql';
import { linkBrowser } from '../../test/linkBrowser';
import { ownServer } from '../../test/ownServer';
import { done, newClient, type Person, signUp } from '../../test/people';
import { runJob } from '../../test/runJob';
import { signIn } from '../../test/signIn';

const { database, url } = await ownServer();

type Client = Person['client'];
const backups = (client: Client) => client.storage.from('encrypted-backups');

async function store(client: Client, path: string, options?: object) {
  const contentType = 'application/octet-stream';
  const { error } = await backups(client).upload(path, new Uint8Array(3), {
    contentType,
    ...options,
  });
  return error ? 'refused' : 'stored';
}

const names = async (client: Client, folder: string) =>
  (await done(backups(client).list(folder))).map(({ name }) => name);

const computer = newClient(url);
let amal: Person, stranger: Person;
beforeAll(async () => {
  amal = await signUp('Amal', url);
  stranger = await signUp('Sami', url);
});

test('backups are their owner’s alone, and neither a linked computer nor a mere sign-in code changes them', async () => {
  const path = `${amal.id}/2026.ovuwbackup`;
  expect(await store(amal.client, path)).toBe('stored');
  // The folder's name must match whole.
  expect(await store(stranger.client, `${stranger.id}0/x`)).toBe('refused');

  const claim = {
    p_device_id: randomUUID(),
    p_device_name: 'Pixel',
    p_platform: 'android',
  };
  await done(amal.client.rpc('claim_active_device', claim));
  const thief = newClient(url);
  await signIn(thief, `+${amal.phone}`, url);
  await linkBrowser(computer, amal.client, url);
  for (const client of [computer, thief, stranger.client]) {
    expect(await store(client, `${amal.id}/new.ovuwbackup`)).toBe('refused');
    await backups(client).remove([path]);
    await backups(client).move(path, `${stranger.id}/2026.ovuwbackup`);
  }
  expect(await store(amal.client, path, { upsert: true })).toBe('refused');
  expect(await names(amal.client, amal.id)).toEqual(['2026.ovuwbackup']);

  expect(await names(stranger.client, amal.id)).toEqual([]);
  const link = await backups(stranger.client).createSignedUrl(path, 60);
  expect(link.data).toBeNull();
  await done(backups(amal.client).createSignedUrl(path, 60));
  expect(await done(backups(amal.client).remove([path]))).toHaveLength(1);
});

test('thousands of copies are listed at once, and go with the account', async () => {
  const fill = (owner: string, count: number) =>
    database.run(sql`
      insert into storage.objects (bucket_id, name, version, metadata)
      select 'encrypted-backups', ${owner} || '/media/' || gen_random_uuid() || '.bin',
        gen_random_uuid(), '{"size": 3}'
      from generate_series(1, ${count})`);
  await fill(amal.id, 2_500);
  await fill(stranger.id, 1);
  await database.run(sql`
    insert into storage.objects (bucket_id, name)
    select 'encrypted-backups', md5((n / 1000)::text)::uuid || '/media/' || n
    from generate_series(1, 20000) n`);
  await database.vacuum();
  const role = 'authenticated';
  const { data } = await amal.client.auth.getClaims();
  const plan = await database.runAs(
    { role, claims: { ...data?.claims, role } },
    sql`explain analyze select from storage.objects
      where bucket_id = 'encrypted-backups' and name ilike ${`${amal.id}/%`}`,
  );
  // Only the index knows to leave out what others have.
  expect(JSON.stringify(plan)).toContain('rows=2500');
  expect(JSON.stringify(plan)).not.toContain('Rows Removed');

  const copies = await done(amal.client.rpc('list_media_copies'));
  expect(copies).toHaveLength(2_500);
  expect(copies[0]).toEqual([
    expect.stringMatching(/^[\w-]{36}\.bin$/),
    3,
    expect.any(String),
  ]);
  const sum = await done(amal.client.rpc('sum_up_media_copies'));
  expect(sum).toMatchObject({ files: 2_500, bytes: 7_500 });

  const left = async () => {
    await runJob('storage and media requests', url);
    return database.run<{ owner: string }>(sql`
      select split_part(name, '/', 1) as owner from storage.objects
      where name like ${`${amal.id}%`} or name like ${`${stranger.id}%`}`);
  };
  await done(amal.client.rpc('delete_own_account'));
  expect(await left()).toEqual([{ owner: stranger.id }]);
  // What was still on its way.
  await fill(amal.id, 1);
  await runJob('clear ended accounts', url);
  expect(await left()).toEqual([{ owner: stranger.id }]);
});
