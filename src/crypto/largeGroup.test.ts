import { beforeAll, expect, test, vi } from 'vitest';

import { sql } from '../../backend/sql';
import { gather, makeCrowd } from '../../test/crowd';
import { encryptedPhone, type EncryptedPhone } from '../../test/encryptedPhone';
import { ownServer } from '../../test/ownServer';

const PEOPLE = 200;
const KEYS = 10;

const { database, url } = await ownServer();

let amal: EncryptedPhone, omar: EncryptedPhone, zeina: EncryptedPhone;
let group: string;

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  amal = await encryptedPhone('amal', { url });
  omar = await encryptedPhone('omar', { url });
  zeina = await encryptedPhone('zeina', { url });
  for (const one of [amal, omar, zeina]) await one.ensureDeviceRegistered();
  const crowd = await makeCrowd(database, amal, PEOPLE - 3);
  group = await gather(database, amal, [omar.userId, ...crowd]);
  await amal.learnChat(group);
  expect(await amal.maybeEncryptNewConversation(group)).toBe(true);
  for (let epoch = 2; epoch <= KEYS; epoch += 1)
    await amal.establishNewEpoch({ conversationId: group, epoch });
  await omar.learnChat(group);
  await omar.send(group, 'Written before');
});

/** What a phone asks of the server from now on. */
function requestsOf(phone: EncryptedPhone): string[] {
  const requests: string[] = [];
  phone.setFate((requested) => {
    requests.push(new URL(requested).pathname.split('/').at(-1) ?? '');
    return 'arrives';
  });
  return requests;
}

test('who adds a person hands over all keys in two requests, and nobody else is asked', async () => {
  const share = () =>
    amal.SessionKeyService.syncKeysToNewDevices({ force: true });
  await share();
  const [fromAmal, fromOmar] = [requestsOf(amal), requestsOf(omar)];
  expect(await share()).toBe(0);
  expect(fromAmal.splice(0)).toEqual(['list_missing_keys']);

  await zeina.supabase
    .from('contacts')
    .insert({ owner_user_id: zeina.userId, contact_user_id: amal.userId });
  await amal.call('add_group_member', {
    group_id: group,
    member_id: zeina.userId,
  });
  // Her phone may be faster than the keys.
  expect(await zeina.texts(group)).toEqual(['[Encrypted Message]']);
  await amal.SessionKeyService.provisionConversation(group);
  await expect.poll(() => zeina.texts(group)).toEqual(['Written before']);
  // With the first all others have come.
  const fromZeina = requestsOf(zeina);
  for (let epoch = 1; epoch <= KEYS; epoch += 1)
    expect(
      await zeina.SessionKeyService.getSessionKey(group, epoch),
    ).toBeTruthy();
  expect(fromAmal).toEqual([
    'add_group_member',
    'list_missing_keys',
    'add_conversation_keys',
  ]);
  expect([...fromOmar, ...fromZeina]).toEqual([]);
});

test('a new device asks a few people for the keys, first whoever was here last', async () => {
  await amal.call('touch_last_seen', {});
  const tablet = await encryptedPhone('tablet', { linkedTo: omar, url });
  await tablet.ensureDeviceRegistered();
  await expect.poll(() => tablet.texts(group)).toEqual(['Written before']);
  const [asked] = await database.run<{ people: string[] }>(sql`
    select private.key_givers(${group}, ${omar.userId}) as people`);
  expect(asked?.people).toHaveLength(8);
  expect(asked?.people).toContain(amal.userId);
});
