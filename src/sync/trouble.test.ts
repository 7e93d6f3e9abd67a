import { afterAll, beforeAll, expect, test, vi } from 'vitest';

import { done } from '../../supabase/tests/people';
import { type ChatPhone, newChatPhone } from '../../test/chatPhone';
import type { Fate } from '../../test/phone';

const TURNS = 60;
const FATES: Fate[] = [
  'arrives',
  'is lost',
  'loses its answer',
  'goes out twice',
];

/** The same seed brings the same troubles again. */
const seed = Number(process.env.SEED ?? Math.floor(Math.random() * 1e6));
function chance(start: number): () => number {
  let state = start;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}
const random = chance(seed);
/** Requests come in an order of their own and mustn't change what is done. */
const luck = chance(seed + 1);
const pick = <Item>(items: Item[], by = random) =>
  items[Math.floor(by() * items.length)] as Item;

let phones: ChatPhone[];
beforeAll(async () => {
  vi.spyOn(console, 'info').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  phones = [];
  for (const name of ['amal', 'omar', 'sara'])
    phones.push(await newChatPhone(name));
});
afterAll(() => phones.forEach((phone) => phone.end()));

const troubles: ((phone: ChatPhone) => void | Promise<void>)[] = [
  (phone) => phone.setOnline(false),
  (phone) => phone.setOnline(true),
  (phone) => phone.setFate(() => pick(FATES, luck)),
  (phone) => phone.setFate(() => 'arrives'),
  (phone) => phone.endAtStep(1 + Math.floor(random() * 40)),
  async (phone) => {
    phone.end();
    await phone.reopen();
  },
];

test(`every text is everywhere once, whatever happens (SEED=${seed})`, async () => {
  const [amal, omar, sara] = phones as [ChatPhone, ChatPhone, ChatPhone];
  for (const { app, userId } of [omar, sara])
    await done(
      app.supabase
        .from('contacts')
        .upsert({ owner_user_id: userId, contact_user_id: amal.userId }),
    );
  const chats: string[] = [];
  for (const group_title of ['readable', 'sealed'])
    chats.push(
      await done(
        amal.app.supabase.rpc('create_group_conversation', {
          group_title,
          member_ids: [omar.userId, sara.userId],
        }),
      ),
    );
  await amal.app.SessionKeyService.activateEncryption(chats[1] ?? '');

  /** What people were shown as written, by chat and writer, in their order. */
  const written = new Map<string, string[]>();
  for (let turn = 0; turn < TURNS; turn += 1) {
    const phone = pick(phones);
    if (random() < 0.4) await pick(troubles)(phone);
    const chat = pick(chats);
    const text = `${phone.name} ${turn}`;
    if (!(await phone.write(chat, text))) {
      await phone.reopen();
      continue;
    }
    const place = `${chat} ${phone.userId}`;
    written.set(place, [...(written.get(place) ?? []), text]);
  }

  for (const phone of phones) {
    phone.end();
    phone.setFate(() => 'arrives');
    phone.setOnline(true);
    await phone.reopen();
  }
  const everywhere = () =>
    Promise.all(
      phones.map(async (phone) => {
        const read = await Promise.all(chats.map((chat) => phone.read(chat)));
        return read.flat().map(({ clientMessageId, content, syncStatus }) => ({
          clientMessageId,
          content,
          waits: syncStatus === 'sending' || syncStatus === 'failed',
        }));
      }),
    );
  await expect
    .poll(
      async () => {
        const [first, ...others] = await everywhere();
        expect(first?.filter(({ waits }) => waits)).toEqual([]);
        others.forEach((other) => expect(other).toEqual(first));
        return true;
      },
      { timeout: 60_000, interval: 200 },
    )
    .toBe(true);

  for (const [place, texts] of written) {
    const [chat = '', writer] = place.split(' ');
    const messages = await sara.read(chat);
    const arrived = messages
      .filter(({ senderId }) => senderId === writer)
      .map(({ content }) => content);
    // What was cut off before it was shown may have been kept as well.
    expect(new Set(arrived).size).toBe(arrived.length);
    expect(arrived.filter((text) => texts.includes(text ?? ''))).toEqual(texts);
  }
}, 120_000);
