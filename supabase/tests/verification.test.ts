import { expect, test } from 'vitest';

import { sql } from '../../backend/sql';
import { linkBrowser } from '../../test/linkBrowser';
import { ownServer } from '../../test/ownServer';
import {
  done,
  newClient,
  type Person,
  refused,
  signUp,
} from '../../test/people';
import { claimToken, pushesTo } from '../../test/pushes';
import { runJob } from '../../test/runJob';

const { database, url } = await ownServer();

const [rana, amal, omar] = [
  await signUp('Rana', url),
  await signUp('Amal', url),
  await signUp('Omar', url),
];
await database.run(sql`insert into private.app_admins values (${rana.id})`);

const documents = ({ client }: Pick<Person, 'client'>) =>
  client.storage.from('identity-docs');
const options = { contentType: 'image/jpeg' };
let uploads = 0;

async function upload(person: Person): Promise<string> {
  const path = `${person.id}/document-${(uploads += 1)}.jpg`;
  await done(documents(person).upload(path, 'photo', options));
  return path;
}

const submit = ({ client }: Person, doc_path: string, selfie?: string) =>
  refused(
    client.rpc('submit_identity_verification', {
      doc_type: 'passport',
      doc_path,
      selfie,
    }),
  );

type Request = { id: string; display_name: string; document_path: string };
const waiting = () =>
  done<Request[]>(
    rana.client.rpc('admin_list_verifications', { wanted_status: 'pending' }),
  );

async function decide(
  person: Person,
  decision: { approve: boolean; reason?: string; seen_name?: string },
): Promise<string> {
  const [request] = await database.run<{ id: string }>(sql`
    select id from public.identity_verifications where user_id = ${person.id}
    order by created_at desc limit 1`);
  const values = { request_id: request?.id, ...decision };
  return refused(rana.client.rpc('review_identity_verification', values));
}

const rename = ({ id, client }: Person, display_name: string) =>
  done(client.from('profiles').update({ display_name }).eq('id', id));

type Row = { status: string; reject_reason: string | null };

/** The newest request as its owner reads it, and whether others see a badge. */
async function standing({ id, client }: Person) {
  const request = await done<Row>(
    client
      .from('identity_verifications')
      .select('status, reject_reason')
      .order('created_at', { ascending: false })
      .limit(1)
      .single(),
  );
  const { verified_at } = await done(
    omar.client.rpc('get_profile_for_viewer', { target_user: id }).single(),
  );
  return [request.status, request.reject_reason, verified_at !== null];
}

const stored = async () => {
  await runJob('storage and media requests', url);
  const rows = await database.run<{ name: string }>(
    sql`select name from storage.objects where bucket_id = 'identity-docs' order by 1`,
  );
  return rows.map(({ name }) => name);
};

test('an accepted request gives a badge until another name', async () => {
  await claimToken(amal);
  const [document, selfie] = [await upload(amal), await upload(amal)];
  expect(await submit(amal, document, selfie)).toBe('not refused');
  expect(await submit(amal, await upload(amal))).toMatch(/already/);

  const browser = newClient(url);
  await linkBrowser(browser, rana.client, url);
  for (const client of [amal.client, omar.client, browser]) {
    const link = await documents({ client }).createSignedUrl(document, 600);
    expect(link.error).not.toBeNull();
    expect(await refused(client.rpc('admin_list_verifications'))).toMatch(
      /^Only administrators/,
    );
  }
  const link = await done(documents(rana).createSignedUrl(document, 600));
  expect(await (await fetch(link.signedUrl)).text()).toBe('photo');
  expect(await waiting()).toMatchObject([
    { display_name: 'Amal', document_path: document, selfie_path: selfie },
  ]);

  // As she corrects her name for the document, the administrator has to look again.
  await rename(amal, 'Amal Haddad');
  const accept = { approve: true, seen_name: 'Amal' };
  expect(await decide(amal, accept)).toMatch(/another name/);
  accept.seen_name = 'Amal Haddad';
  expect(await decide(amal, accept)).toBe('not refused');
  expect(await decide(amal, { approve: false })).toMatch(/decided already/);
  expect(await standing(amal)).toEqual(['approved', null, true]);
  await expect
    .poll(() => pushesTo(amal, url))
    .toMatchObject([
      {
        priority: 'high',
        data: { kind: 'identity_review', outcome: 'approved' },
      },
    ]);
  const left = await stored();
  expect(left).not.toContain(document);
  expect(left).not.toContain(selfie);

  await rename(amal, 'AMAL  haddad');
  expect(await standing(amal)).toEqual(['approved', null, true]);
  await rename(amal, 'Wendral Support');
  const why = 'The name does not match your profile.';
  expect(await standing(amal)).toEqual(['rejected', why, false]);

  // She may try again, and whoever runs the server can take the badge back.
  expect(await submit(amal, await upload(amal))).toBe('not refused');
  accept.seen_name = 'Wendral Support';
  expect(await decide(amal, accept)).toBe('not refused');
  await database.run(sql`
    update private.profiles set verified_at = null where id = ${amal.id}`);
  expect(await standing(amal)).toEqual(['rejected', null, false]);
});

test('takes only photos that their owner has just stored', async () => {
  const foreign = await upload(amal);
  const into = documents(omar).upload(`${amal.id}/document-x.jpg`, '', options);
  expect((await into).error).not.toBeNull();
  const own = await upload(omar);
  const again = /^The photo did not arrive/;
  expect(await submit(omar, foreign)).toMatch(again);
  expect(await submit(omar, own, foreign)).toMatch(again);
  expect(await submit(omar, `${omar.id}/document-none.jpg`)).toMatch(again);
  expect(await submit(omar, own)).toBe('not refused');

  // Nobody asks for anything with the other one.
  const unused = await upload(omar);
  await database.run(sql`
    update storage.objects set created_at = now() - interval '25 hours'
    where name in (${own}, ${unused})`);
  await runJob('clear documents', url);
  expect(await stored()).toContain(own);
  expect(await stored()).not.toContain(unused);

  expect(await decide(omar, { approve: false, reason: 'Blurry' })).toBe(
    'not refused',
  );
  expect(await standing(omar)).toEqual(['rejected', 'Blurry', false]);
  expect(await submit(omar, own)).toMatch(again);
});
