import {
  DECRYPTION_FAILED,
  ENCRYPTED_PLACEHOLDER,
  NOT_ENCRYPTED,
} from '../../../crypto/placeholders';
import type {
  Attachment,
  Message,
  MessageType,
  Reaction,
} from '../../../database/records';
import { historyFileName } from '../../../media/historyBundle';
import { liveItem, showItem } from '../cards/liveItems';

export const OWN = 'own';
const PEER = 'abc';

export type Sample = {
  message: Message;
  reactions: Reaction[];
  attachment?: Attachment;
  replyTo?: Message;
};

const PICTURE =
  'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 3"><path fill="skyblue" d="M0 0h4v3H0z"/><path fill="seagreen" d="M0 3l1.5-2 1 1 .5-.5L4 3z"/></svg>';

/** On this phone. */
const FILE: Attachment = {
  id: '',
  messageId: '',
  conversationId: 'gallery',
  storageBucket: 'chat-media',
  storagePath: 'somebody/file',
  mimeType: 'image/jpeg',
  byteSize: 2_500_000,
  durationMs: null,
  waveform: null,
  width: 1_600,
  height: 1_200,
  thumbnail: null,
  fileName: null,
  cipherNonce: null,
  encryptionVersion: 1,
  keyEpoch: 1,
  cipherChunkBytes: null,
  partCount: 1,
  localUri: PICTURE,
  fileDeletedAt: null,
  backedUpAt: null,
  digest: null,
  transcript: null,
  broughtHistory: null,
};

let count = 0;

function sample(
  senderId: string,
  content: string | null,
  changes: Partial<Message> & {
    reactions?: string;
    file?: Partial<Attachment>;
    replyTo?: Message;
  } = {},
): Sample {
  count += 1;
  const id = `sample-${count}`;
  const { reactions = '', file, replyTo, ...message } = changes;
  return {
    message: {
      id,
      clientMessageId: id,
      conversationId: 'gallery',
      senderId,
      messageType: 'text',
      content,
      encryptionVersion: 1,
      keyEpoch: 1,
      replyToMessageId: replyTo?.id ?? null,
      editedAt: null,
      deletedAt: null,
      expiresAt: null,
      createdAt: new Date(2026, 4, 3, 10, count).toISOString(),
      syncStatus: 'read',
      pinnedAt: null,
      refusal: null,
      starred: false,
      ...message,
    },
    reactions: reactions
      .split(' ')
      .filter(Boolean)
      .map((emoji, place) => ({ messageId: id, userId: `${place}`, emoji })),
    attachment: file && { ...FILE, id, messageId: id, ...file },
    replyTo,
  };
}

const question = sample(
  PEER,
  'Are you coming tonight? The table is for eight.',
);
const now = new Date().toISOString();

const arabicQuestion = sample(
  PEER,
  'هل نلتقي غداً في المكتبة أم في Café Younes كما اتفقنا؟',
);

/** The oldest first. */
const talk: Sample[] = [
  question,
  arabicQuestion,
  sample(PEER, 'Bring the *good* camera'),
  sample(OWN, 'Yes!'),
  sample(
    OWN,
    'Of course. I take the train at seven and walk from the station.',
    {
      replyTo: question.message,
      reactions: '👍 👍 ❤️',
    },
  ),
  sample(PEER, 'مساء الخير، هل وصلت إلى البيت؟ الطريق طويل الليلة'),
  sample(OWN, 'نعم، وصلت قبل قليل', { syncStatus: 'delivered' }),
  sample(PEER, 'نلتقي في Café Younes الساعة 8 مساءً، لا تتأخر', {
    reactions: '🙏',
  }),
  sample(OWN, 'See you at مقهى يونس then', { syncStatus: 'sent' }),
  sample(OWN, 'كما اتفقنا، ومعي الكتاب الذي طلبته من London: «The Prophet»', {
    replyTo: arabicQuestion.message,
    reactions: '❤️ 👍 👍',
  }),
  sample(OWN, 'At the library', { replyTo: arabicQuestion.message }),
  sample(PEER, '😂', { reactions: '😂' }),
  sample(OWN, '🎉🎉🎉'),
  sample(OWN, '👨‍👩‍👧 🇵🇸 ❤️ 🌊 ☕ 🍉 🌿 🕊️'),
];

const texts: Sample[] = [
  sample(
    PEER,
    'Here are *bold*, _italic_, ~gone~ and `code`, for @omar and www.example.com',
  ),
  sample(
    OWN,
    'Read this: https://example.com/a/very/long/address/that/goes/on',
  ),
  sample(
    OWN,
    'Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft',
  ),
  sample(
    PEER,
    'https://example.com/wwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwwww',
  ),
  sample(PEER, '#design The new mark is ready'),
  sample(OWN, '#design Looks great'),
  sample(OWN, 'First line\n\nThird line\nLast'),
  sample(
    PEER,
    'Good morning everybody, the bus leaves at nine.\nصباح الخير للجميع، الحافلة تنطلق في التاسعة.',
  ),
  sample(OWN, 'شكراً\nThank you! 🌿'),
  sample(
    PEER,
    'A long one: we leave on Friday after work, stop for dinner somewhere on the way, and are there before midnight if the roads are free. Take something warm, the nights are cold by the sea. My aunt has left the key under the blue pot next to the door.',
    { reactions: '❤️ 😂 😮 😢 🙏 👍 🔥 🎉 👏 💯' },
  ),
  sample(
    OWN,
    '\u21a9\ufe0e Status 📷 Photo\u206300000000-0000-4000-8000-000000000000\nWhat a view!',
  ),
  sample(
    PEER,
    '\u21a9\ufe0e Status “Home at last”\u206300000000-0000-4000-8000-000000000000\nWelcome back',
  ),
  sample(OWN, '🎬 Watch together: https://youtu.be/a-B_c1d2E3f'),
];

const states: Sample[] = [
  sample(PEER, null, {
    deletedAt: now,
    starred: true,
    pinnedAt: now,
    reactions: '👍',
  }),
  sample(OWN, null, { deletedAt: now, replyTo: question.message }),
  sample(PEER, ENCRYPTED_PLACEHOLDER),
  sample(PEER, DECRYPTION_FAILED),
  sample(PEER, NOT_ENCRYPTED),
  sample(OWN, 'On Friday, not tonight', { editedAt: now }),
  sample(PEER, 'The door code is 4711', { pinnedAt: now }),
  sample(PEER, 'The recipe: lentils, rice, onions', { starred: true }),
  sample(OWN, 'Starred as well', { starred: true }),
  sample(OWN, 'This one did not make it', { syncStatus: 'failed' }),
  sample(OWN, 'On its way', { syncStatus: 'sending' }),
  sample(OWN, 'Once more', {
    syncStatus: 'sending',
    refusal: 'Slow mode: next message at 10:15.',
  }),
  sample(OWN, '{}', { messageType: 'poll' }),
  sample(
    PEER,
    '{"event":"call","call_type":"voice","outcome":"completed","duration":125}',
    {
      messageType: 'system',
    },
  ),
  sample(
    PEER,
    '{"event":"call","call_type":"video","outcome":"missed","duration":0}',
    {
      messageType: 'system',
    },
  ),
  sample(
    OWN,
    '{"event":"call","call_type":"voice","outcome":"busy","duration":0}',
    {
      messageType: 'system',
    },
  ),
  sample(
    PEER,
    '{"event":"security_notice","kind":"linked_device","user_name":"Omar"}',
    {
      messageType: 'system',
    },
  ),
  sample(
    PEER,
    '{"event":"disappearing_changed","seconds":86400,"actor_name":"Omar"}',
    {
      messageType: 'system',
    },
  ),
];

const away = { localUri: null, fileDeletedAt: now };

const files: Sample[] = [
  sample(PEER, null, { messageType: 'image', file: {} }),
  sample(PEER, 'The way up, before the rain', {
    messageType: 'image',
    file: { width: 1_080, height: 1_920 },
    reactions: '❤️',
  }),
  sample(OWN, null, { messageType: 'image', file: {}, reactions: '👍' }),
  sample(OWN, null, {
    messageType: 'video',
    file: { durationMs: 83_000 },
    replyTo: question.message,
  }),
  sample(OWN, null, {
    messageType: 'image',
    file: { width: 100, height: 80 },
    syncStatus: 'failed',
  }),
  sample(OWN, null, { messageType: 'image', file: {}, syncStatus: 'sending' }),
  sample(PEER, null, { messageType: 'image', file: away }),
  sample(PEER, null, { messageType: 'video' }),
  sample(PEER, null, {
    messageType: 'document',
    file: { fileName: 'Lentils for eight.pdf' },
  }),
  sample(PEER, null, {
    messageType: 'document',
    file: { ...away, fileName: 'holidays.zip' },
  }),
  sample(OWN, null, {
    messageType: 'document',
    file: { fileName: 'budget.xlsx' },
  }),
  sample(PEER, null, { messageType: 'view_once_image', file: {} }),
  sample(OWN, null, { messageType: 'view_once_image', file: {} }),
];

const gif = (changes: object = {}) =>
  JSON.stringify({
    provider: 'giphy',
    id: 'cat',
    url: 'https://media.giphy.com/wendral/cat.gif',
    width: 320,
    height: 240,
    title: 'Curious cat',
    ...changes,
  });

const stickers: Sample[] = [
  sample(PEER, gif(), { messageType: 'gif' }),
  sample(OWN, gif({ width: 200, height: 400 }), { messageType: 'gif' }),
  sample(OWN, gif(), {
    messageType: 'gif',
    replyTo: question.message,
    reactions: '❤️',
  }),
  sample(PEER, gif({ provider: 'other' }), { messageType: 'gif' }),
  sample(PEER, null, { messageType: 'sticker', file: {} }),
  sample(OWN, null, { messageType: 'sticker', file: {}, reactions: '👍' }),
  sample(OWN, null, {
    messageType: 'sticker',
    file: {},
    syncStatus: 'failed',
    starred: true,
  }),
  sample(PEER, null, { messageType: 'sticker' }),
  sample(PEER, gif(), { messageType: 'sticker' }),
];

const spoken = (changes: Partial<Attachment> = {}): Partial<Attachment> => ({
  storageBucket: 'voice-notes',
  mimeType: 'audio/mp4',
  durationMs: 9_000,
  waveform: Array.from({ length: 48 }, (_, bar) =>
    Math.round(50 + 30 * Math.sin(bar / 3) + 20 * Math.cos(bar * 2)),
  ),
  ...changes,
});

const voices: Sample[] = [
  sample(PEER, null, { messageType: 'voice', file: spoken() }),
  sample(OWN, null, {
    messageType: 'voice',
    file: spoken({ durationMs: 754_000 }),
  }),
  sample(OWN, null, {
    messageType: 'voice',
    file: spoken(),
    starred: true,
    reactions: '❤️ 👍',
    replyTo: question.message,
  }),
  sample(PEER, null, {
    messageType: 'voice',
    file: spoken({ waveform: null }),
  }),
  sample(OWN, null, {
    messageType: 'voice',
    file: spoken(),
    syncStatus: 'sending',
  }),
  sample(OWN, null, {
    messageType: 'voice',
    file: spoken(),
    syncStatus: 'failed',
  }),
  sample(PEER, null, { messageType: 'voice', file: spoken(away) }),
  sample(PEER, null, { messageType: 'voice' }),
  sample(PEER, null, { messageType: 'view_once_voice', file: spoken() }),
  sample(OWN, null, { messageType: 'view_once_voice', file: spoken() }),
];

const itemId = (number: number) =>
  `00000000-0000-4000-8000-${`${number}`.padStart(12, '0')}`;
let items = 0;

/** A card, once as the other person's and once as the own; `live`: as the server has it. */
function card(
  messageType: MessageType,
  idName: string,
  content: object,
  live?: object,
): Sample[] {
  items += 1;
  const id = itemId(items);
  if (live) showItem<object>(liveItem(`${messageType} ${id}`), { id, ...live });
  const text = JSON.stringify({ ...content, [idName]: id });
  return [PEER, OWN].map((sender) => sample(sender, text, { messageType }));
}

const poll = (question: string, votes: Record<string, number>) => {
  const options = Object.entries(votes).map(([label, count], place) => ({
    id: itemId(1_000 + place),
    label,
    votes: count,
    selectedByMe: place === 0,
  }));
  const totalVotes = options.reduce((sum, option) => sum + option.votes, 0);
  return [
    { question, options },
    { question, options, totalVotes, allowsMultiple: false, closesAt: null },
  ] as const;
};

const dinner = {
  title: 'Dinner at Layla’s',
  description: 'Bring something sweet, and a chair if you have one.',
  startsAt: new Date(2030, 4, 3, 19, 30).toISOString(),
  location: 'Jaffa Street 12',
};

const list = (title: string, ...labels: string[]) => ({
  title,
  items: labels.map((label, place) => ({
    id: itemId(2_000 + place),
    label,
    done: place % 2 === 0,
    doneBy: null,
  })),
});

const game = (board: string, winner: string | null) => ({
  board: [...board],
  nextTurn: 'O',
  winner,
  xPlayer: OWN,
  oPlayer: PEER,
});

const harbour = { lat: 33.9012, lng: 35.4901, label: 'Harbour, Beirut' };
const inAnHour = new Date(Date.now() + 3_600_000).toISOString();

const places: Sample[] = [
  harbour,
  { ...harbour, live: true, expiresAt: inAnHour },
  { ...harbour, live: true, expiresAt: now },
].flatMap((place) =>
  [PEER, OWN].map((sender) =>
    sample(sender, JSON.stringify(place), { messageType: 'location' }),
  ),
);

const together: Sample[] = [
  ...card(
    'poll',
    'pollId',
    ...poll('Where should we meet?', {
      'At the library': 5,
      'مقهى يونس': 2,
      'Somewhere by the sea, if the weather holds and the buses run': 0,
    }),
  ),
  ...card('poll', 'pollId', poll('Tea or coffee?', { Tea: 0, Coffee: 0 })[0]),
  ...card('event', 'eventId', dinner, {
    ...dinner,
    endsAt: null,
    myResponse: 'going',
    responses: { going: 12, maybe: 3, declined: 1 },
  }),
  ...card('event', 'eventId', dinner),
  ...card(
    'checklist',
    'checklistId',
    { title: 'Groceries' },
    list(
      'Groceries',
      'Milk',
      'Bread',
      'خبز وزيتون',
      'Lentils, the small brown ones that we had the last time',
    ),
  ),
  ...card('checklist', 'checklistId', { title: 'Groceries' }),
  ...card('game', 'gameId', {}, game('XO..X..O.', null)),
  ...card('game', 'gameId', {}, game('XOO.X..OX', 'X')),
  ...card('game', 'gameId', {}),
];

/** `sender`: the user who stands for the author, if one does. */
const old = (author: string, content: string, sender?: string) =>
  sample(sender ?? `wa:author:${author}`, content, {
    encryptionVersion: 0,
    imported: { source: 'whatsapp', author },
  });

const moved: Sample[] = [
  old(
    '',
    'Messages and calls are end-to-end encrypted. Only people in this chat can read, listen to, or share them.',
  ),
  old('Omar Nasser', 'Did you find the house?', PEER),
  old('Amal', 'Yes', OWN),
  old('Amal', 'نعم، وصلنا قبل قليل', OWN),
  old('Layla', '#design is what I study, @omar'),
  old('Layla', '📷 Photo\nBy the sea'),
  old('خالة سعاد', 'الحمد لله على السلامة 🌿'),
  old('', 'أضاف Omar خالة سعاد'),
  old('+970 59 912 3456', '👨‍👩‍👧'),
  old('Amal', 'https://example.com/the-way', OWN),
  ...[PEER, OWN].map((sender) =>
    sample(sender, null, {
      messageType: 'document',
      bringsHistory: true,
      file: { fileName: historyFileName('gallery') },
    }),
  ),
  sample(PEER, 'Now we are all here'),
];

export const samples: Record<string, Sample[]> = {
  talk,
  texts,
  states,
  files,
  stickers,
  voices,
  places,
  together,
  moved,
  group: talk,
  movedGroup: moved,
};
