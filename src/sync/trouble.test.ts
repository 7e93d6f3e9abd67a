import { setTimeout as sleep } from 'node:timers/promises';

import { afterAll, beforeAll, expect, test, vi } from 'vitest';

import { done, keepContact, newGroup } from '../../test/people';
import { newChatPhone, shrinkFiles } from '../../test/chatPhone';
import { encryptedPhone, type EncryptedPhone } from '../../test/encryptedPhone';
import { spoilNextKey } from '../../test/hostileMember';
import type { Fate } from '../../test/phone';
import type { Message } from '../database/records';
import { sameData } from '../utils/sameData';

const TURNS = 60;
const DAY_MS = 86_400_000;
/** What takes longer, such as renewing a sign-in offline, goes on by itself. */
const PATIENCE_MS = 2_000;
const FATES: Fate[] = [
  'arrives',
  'is lost',
  'loses its answer',
  'goes out twice',
  'arrives late',
  'is answered by another',
];

/** The same seed brings the same troubles again. The measurements draw new ones. */
const seed = Number(process.env.SEED ?? 1);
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

/** How wrong the clocks of the phones are. The server has its own. */
let clockError = 0;
const RealDate = Date;
class PhoneDate extends RealDate {
  constructor(...time: [] | [number | string | Date]) {
    super(time[0] ?? PhoneDate.now());
  }
  static now = () => RealDate.now() + clockError;
}

const startPhone = (name: string) =>
  newChatPhone(name, {
    atStart: shrinkFiles,
    with: () => [
      import('../database/dao/draftsDao'),
      import('../database/dao/reactionsDao'),
      import('../features/chat/sending/changeMessage'),
      import('../media/attachmentCache'),
      import('./reactions'),
      import('./receivedMessages'),
    ],
  });
type Phone = Awaited<ReturnType<typeof startPhone>>;

let phones: Phone[];
/** In the sealed chat too, with a client of her own. */
let zeina: EncryptedPhone;
beforeAll(async () => {
  vi.spyOn(console, 'info').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.stubGlobal('Date', PhoneDate);
  phones = [];
  for (const name of ['amal', 'omar', 'sara'])
    phones.push(await startPhone(name));
  zeina = await encryptedPhone('zeina');
  await zeina.ensureDeviceRegistered();
});
afterAll(() => phones.forEach((phone) => phone.end()));

const FORGED = 'never written';
let sealedChat = '';

/** The server makes a sealed message readable on the phone, and adds one. */
async function forge(phone: Phone) {
  const held = (await phone.read(sealedChat)).filter(
    ({ id, clientMessageId, messageType, deletedAt }) =>
      id !== clientMessageId && messageType === 'text' && !deletedAt,
  );
  if (held.length === 0) return;
  const message = pick(held, luck);
  const now = new RealDate().toISOString();
  const changed = {
    id: message.id,
    client_message_id: message.clientMessageId,
    conversation_id: sealedChat,
    sender_id: message.senderId,
    message_type: 'text',
    content: FORGED,
    ciphertext: null,
    encryption_version: 0,
    key_epoch: 0,
    reply_to_message_id: null,
    edited_at: now,
    deleted_at: null,
    expires_at: null,
    created_at: message.createdAt,
  };
  const id = crypto.randomUUID();
  const added = { ...changed, id, client_message_id: id + 1, created_at: now };
  await phone.app.storeReceivedMessages([changed, added], phone);
}

const zeinaInChat = () => ({ group_id: sealedChat, member_id: zeina.userId });

const troubles: ((phone: Phone) => void | Promise<void>)[] = [
  (phone) => phone.setOnline(false),
  (phone) => phone.setOnline(true),
  (phone) => phone.setFate(() => pick(FATES, luck)),
  (phone) => phone.setFate(() => 'arrives'),
  (phone) => phone.refuseChannels(pick([/inbox:/, null])),
  (phone) => phone.endAtStep(1 + Math.floor(random() * 40)),
  async (phone) => {
    phone.end();
    await phone.reopen();
  },
  () => void (clockError = pick([-3, 0, 3]) * DAY_MS),
  // As after a device of theirs was removed: no text goes on with an old key.
  (phone) => void phone.app.SessionKeyService.requireFreshKeys(),
  (phone) => phone.changeNetwork(),
  (phone) => void forge(phone).catch(() => undefined),
  // She gives everybody another key, until she is out.
  () => spoilNextKey(zeina, sealedChat).catch(() => undefined),
  () => spoilNextKey(zeina, sealedChat).catch(() => undefined),
  () =>
    void phones[0]?.app.supabase
      .rpc('remove_group_member', zeinaInChat())
      .then(),
];

/** Somebody may have been told nothing: then either is right. */
type Certainty = 'no' | 'perhaps' | 'yes';

/** What people were shown as done with a message. */
type Story = {
  /** What it may say, if anything. */
  texts: string[];
  /** For everyone. */
  deleted: Certainty;
  hiddenOn: Map<Phone, Certainty>;
};
const stories = new Map<string, Story>();
/** Messages in the order in which they were written, by chat and writer. */
const written = new Map<string, string[]>();

function noteWritten(phone: Phone, message: Message, text: string) {
  const id = message.clientMessageId;
  stories.set(id, { texts: [text], deleted: 'no', hiddenOn: new Map() });
  const place = `${message.conversationId} ${phone.userId}`;
  written.set(place, [...(written.get(place) ?? []), id]);
}

/** By phone: what stands in the field of a chat, or has just left it. */
const inHand = new Map<Phone, { chat: string; text: string }>();

async function write(phone: Phone, chat: string, text: string) {
  await phone.app.saveConversationDraft(chat, text);
  inHand.set(phone, { chat, text });
  const message = await phone.write(chat, text);
  if (!message) return;
  noteWritten(phone, message, text);
  inHand.delete(phone);
}

/** What its file holds counts as what it says. Longer ones go out in parts. */
async function sendPhoto(phone: Phone, chat: string, text: string) {
  const words = text.repeat(pick([1, 30, 120]));
  const bytes = new TextEncoder().encode(words);
  const preparation = pick(['photo' as const, null]);
  const message = await phone.sendFile(chat, bytes, { preparation });
  noteWritten(phone, message, words);
}

/** As a browser page that is closed right after "Send". */
async function writeAndLeave(phone: Phone, chat: string, text: string) {
  // Goes no further when the application has ended already.
  await phone.app.getConversationDraft(chat);
  inHand.set(phone, { chat, text });
  void phone.write(chat, text);
  phone.app.setAppVisibility('background');
  phone.end();
}

/** What was in hand is in the chat or still in its field, and not in both. */
async function comeBack(phone: Phone) {
  await phone.reopen();
  const last = inHand.get(phone);
  inHand.delete(phone);
  if (!last) return;
  const { chat, text } = last;
  const sent = (await phone.read(chat)).filter(
    ({ content }) => content === text,
  );
  const draft = await phone.app.getConversationDraft(chat);
  expect([...sent.map(({ content }) => content), draft]).toEqual(
    sent.length > 0 ? [text, ''] : [text],
  );
  if (sent[0]) noteWritten(phone, sent[0], text);
  else await write(phone, chat, text);
}

/** Edits, deletes or answers with an emoji what the phone shows of the chat. */
async function change(phone: Phone, chat: string, text: string) {
  const { app, userId } = phone;
  const message = pick(await phone.read(chat));
  const story = stories.get(message?.clientMessageId ?? '');
  if (!message || !story) return;
  const isOwn = message.senderId === userId;
  const kind = pick(isOwn ? ['edit', 'delete', 'hide'] : ['react', 'hide']);
  if (kind === 'edit') {
    if (message.content === null) return;
    story.texts.push(text);
    await app.editMessage(message, text);
  } else if (kind === 'delete') {
    if (story.deleted === 'no') story.deleted = 'perhaps';
    await app.deleteForEveryone(message);
    story.deleted = 'yes';
  } else if (kind === 'hide') {
    story.hiddenOn.set(phone, 'perhaps');
    // One that hasn't left reaches nobody.
    if (isOwn && story.deleted === 'no') story.deleted = 'perhaps';
    await app.deleteForMe(message);
    story.hiddenOn.set(phone, 'yes');
  } else await app.toggleReaction(message.id, chat, userId, '👍');
}

const open = (phone: Phone, chat: string) => phone.open(chat);

const closed = (phone: Phone) => phone.whenEnded().then(() => 'closed');

type Seen = { message: Message; reactions: string[] };

async function look(phone: Phone, chats: string[]) {
  const seen = new Map<string, Seen>();
  for (const chat of chats) {
    const messages = await phone.read(chat);
    const reactions = await phone.app.getReactionsForMessages(
      messages.map(({ id }) => id),
    );
    const files = await phone.app.getAttachmentsForMessages(messages);
    for (const message of messages) {
      const file = files.get(message.clientMessageId);
      const uri = file && (await phone.app.ensureAttachmentCached(file));
      const content = uri
        ? await phone.app.files.readTextAsync(uri)
        : message.content;
      seen.set(message.clientMessageId, {
        message: { ...message, content },
        reactions: (reactions.get(message.id) ?? [])
          .map(({ userId }) => userId)
          .sort(),
      });
    }
  }
  return seen;
}

/** Whose messages somebody else has read, and who doesn't know. */
function unaware(views: Map<Phone, Map<string, Seen>>): string[] {
  return [...views].flatMap(([phone, seen]) =>
    [...seen.values()]
      .filter(({ message: { clientMessageId: id, ...message } }) => {
        const isKnown = message.syncStatus === 'read';
        const isOwn = message.senderId === phone.userId && stories.has(id);
        const readers = [...views].filter(
          ([other, view]) => other !== phone && view.has(id),
        );
        return isOwn && !message.deletedAt && !isKnown && readers.length > 0;
      })
      .map(({ message }) => `${message.content} is ${message.syncStatus}`),
  );
}

/** What is not as people were told, or not the same on all phones. */
function faults(views: Map<Phone, Map<string, Seen>>): string[] {
  const found: string[] = [];
  const others = new Map<string, unknown>();
  for (const [phone, seen] of views) {
    for (const [id, { message, reactions }] of seen) {
      const { content, editedAt, deletedAt, syncStatus } = message;
      if (content === FORGED) found.push(`${phone.name} believes the server`);
      const isThere = syncStatus !== 'sending' && syncStatus !== 'failed';
      if (!isThere) found.push(`${content} is ${syncStatus} on ${phone.name}`);
      const shown = deletedAt ? null : { content, editedAt, reactions };
      const other = others.get(id);
      if (other !== undefined && !sameData(other, shown))
        found.push(
          `${phone.name} shows ${JSON.stringify(shown)}, not ${JSON.stringify(other)}`,
        );
      others.set(id, shown);
    }
    for (const [id, { texts, deleted, hiddenOn }] of stories) {
      const view = seen.get(id);
      const text = view?.message.content ?? null;
      const isHidden = hiddenOn.get(phone) ?? 'no';
      if (isHidden === 'yes' && view)
        found.push(`${texts[0]} is back on ${phone.name}`);
      if (deleted === 'yes' && text !== null)
        found.push(`${phone.name} still shows ${text}`);
      if (text === null && deleted === 'no' && isHidden === 'no')
        found.push(`${phone.name} lacks ${texts[0]}`);
      if (text !== null && !texts.includes(text))
        found.push(`${phone.name} shows ${text} for ${texts[0]}`);
    }
  }
  return found;
}

test(`everybody has everything once, whatever happens (SEED=${seed})`, async () => {
  const [amal, omar, sara] = phones as [Phone, Phone, Phone];
  await keepContact(zeina.person, amal.person);
  const members = [omar.person, sara.person];
  const chats: string[] = [];
  for (const title of ['in use', 'sealed', 'new'])
    chats.push(await newGroup(amal.person, title, members));
  const old = 'From before there were keys';
  await done(
    amal.app.supabase.from('messages').insert({
      client_message_id: crypto.randomUUID(),
      conversation_id: chats[0],
      sender_id: amal.userId,
      content: old,
    }),
  );
  sealedChat = chats[1] ?? '';
  await done(amal.app.supabase.rpc('add_group_member', zeinaInChat()));
  await amal.app.SessionKeyService.activateEncryption(sealedChat);

  for (let turn = 0; turn < TURNS; turn += 1) {
    const phone = pick(phones);
    if (random() < 0.4) await pick(troubles)(phone);
    const deed = pick([
      write,
      write,
      write,
      writeAndLeave,
      sendPhoto,
      sendPhoto,
      change,
      change,
      open,
    ]);
    // What the server refuses or doesn't hear is said on the screen.
    const attempt = deed(phone, pick(chats), `${phone.name} ${turn}`).catch(
      () => 'failed',
    );
    const end = await Promise.race([
      attempt,
      closed(phone),
      sleep(PATIENCE_MS),
    ]);
    if (end === 'closed') await comeBack(phone);
  }

  for (const phone of phones) {
    phone.end();
    phone.setFate(() => 'arrives');
    phone.refuseChannels(null);
    phone.setOnline(true);
    await phone.whenArrived();
    await phone.reopen();
  }
  let views = new Map<Phone, Map<string, Seen>>();
  await expect
    .poll(
      async () => {
        views = new Map();
        for (const phone of phones) {
          for (const chat of chats)
            await phone.app.catchUpConversationOnce(chat);
          views.set(phone, await look(phone, chats));
        }
        return faults(views);
      },
      { timeout: 60_000, interval: 200 },
    )
    .toEqual([]);

  for (const phone of phones) {
    await forge(phone);
    views.set(phone, await look(phone, chats));
  }
  expect(faults(views)).toEqual([]);

  // Whatever was opened while some of it was missing, in the end all is read.
  for (const phone of phones)
    for (const chat of chats) {
      await phone.open(chat);
      expect(await phone.app.getUnreadIncomingCount(chat, phone.userId)).toBe(
        0,
      );
    }
  await expect
    .poll(
      async () => {
        for (const phone of phones) {
          for (const chat of chats)
            await phone.app.syncOwnMessageReceipts(chat, phone.userId);
          views.set(phone, await look(phone, chats));
        }
        return unaware(views);
      },
      { interval: 200 },
    )
    .toEqual([]);

  const [left] = await done(
    amal.app.supabase
      .from('messages')
      .select('conversation_id, content')
      .neq('message_type', 'system')
      .neq('content', old),
  );
  expect(left, 'left the phone readable').toBeUndefined();
  const [leftFile] = await done(
    amal.app.supabase
      .from('attachments')
      .select('*')
      .eq('encryption_version', 0),
  );
  expect(leftFile, 'left the phone readable').toBeUndefined();

  for (const [, seen] of views)
    for (const ids of written.values()) {
      const kept = ids.filter((id) => stories.get(id)?.deleted === 'no');
      const order = [...seen.keys()].filter((id) => kept.includes(id));
      expect(order).toEqual(kept.filter((id) => seen.has(id)));
    }
});
