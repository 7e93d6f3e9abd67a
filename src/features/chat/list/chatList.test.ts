/*
 * Checks the functions behind the rows of the chat list without a database or a screen: what a row
 * says and how it is read aloud, which chats a filter or search leaves, how found words are cut
 * out, when a mute ends, and how rows move when the order changes. Most cases are tables that name
 * only what matters to them, and `chat` fills in the rest of the preview.
 */
import { expect, test } from 'vitest';

import { textMessage } from '../../../../test/textMessage';
import type { ConversationPreview } from '../../../database/records';
import { historyFileName } from '../../../media/historyBundle';
import { isMuted } from './isMuted';
import { searchKey } from '../../../utils/searchKey';
import { foundIn, foundWords } from '../search/foundWords';
import { partsOf, previewLabel } from './previewLabel';
import { passing, rowMoves, rowsToFollow } from './rowMoves';
import { spokenChat } from './spokenChat';
import { type ChatListView, visibleChats } from './visibleChats';

/**
 * A direct chat with a read text from the other person, but with no content. `about` is spread
 * last, so a case can override any field.
 */
const chat = (about: Partial<ConversationPreview>): ConversationPreview => ({
  id: 'chat',
  kind: 'direct',
  title: 'Amal',
  titlePending: false,
  peerUserId: 'amal',
  avatarUrl: null,
  encryptionVersion: 0,
  updatedAt: '2026-01-01T08:00:00.000Z',
  sortedAt: '2026-01-01T08:00:00.000Z',
  lastMessageAt: '2026-01-01T08:00:00.000Z',
  lastMessageType: 'text',
  lastContent: null,
  lastContentLocked: false,
  lastSyncStatus: 'sent',
  lastSenderId: 'amal',
  membership: 'in',
  lastSenderName: 'Amal',
  isLastOwn: false,
  fileName: null,
  unreadCount: 0,
  pinnedAt: null,
  archivedAt: null,
  mutedUntil: null,
  draft: null,
  hasRecording: false,
  ...about,
});

/**
 * What stands before the answer to a status. It ends in an unseen U+2063 and a line break; `trim`
 * takes the break but not the U+2063, so the label expected for a status without an answer still
 * holds it.
 */
const STATUS = '\u21a9\ufe0e Status “Hi”\u2063\n';
const MISSED =
  '{"event":"call","call_type":"voice","outcome":"missed","duration":0}';

// Some rows differ in one thing to show what wins. A draft replaces the last message along with
// its "You:", a caption replaces "Photo", and a group puts the sender's name in front. A leading
// hashtag goes when words follow it but stays when it is all there is. The same missed call reads
// differently for the one who made it.
test.each<[string, Partial<ConversationPreview>]>([
  ['See you', { lastContent: 'See you' }],
  ['You: See you', { lastContent: 'See you', isLastOwn: true }],
  ['Amal: See you', { lastContent: '#hotel _See_ you', kind: 'group' }],
  ['#hotel', { lastContent: '#hotel' }],
  ['You:', { isLastOwn: true }],
  ['And', { lastContent: 'See you', isLastOwn: true, draft: 'And' }],
  ['Voice message', { lastContent: 'See you', hasRecording: true }],
  ['Photo', { lastMessageType: 'image', lastContentLocked: true }],
  ['At sea', { lastMessageType: 'image', lastContent: ' At sea ' }],
  ['Document', { lastMessageType: 'document' }],
  ['a.pdf', { lastMessageType: 'document', fileName: 'a.pdf' }],
  [
    'Chat moved from WhatsApp',
    { lastMessageType: 'document', fileName: historyFileName('a') },
  ],
  ['🔒 Encrypted message', { lastContentLocked: true }],
  ['Lovely', { lastContent: `${STATUS}Lovely` }],
  [STATUS.trim(), { lastContent: STATUS }],
  [
    '🎬 Watch together',
    { lastContent: '🎬 Watch together: https://youtu.be/a-B_c1d2E3f' },
  ],
  ['Missed voice call', { lastMessageType: 'system', lastContent: MISSED }],
  [
    'Voice call · No answer',
    { lastMessageType: 'system', lastContent: MISSED, isLastOwn: true },
  ],
])('a row says %j', (label, about) =>
  expect(previewLabel(chat(about))).toBe(label),
);

// Sent, read or failed is spoken only of an own message that is really on show: a draft or someone
// typing takes its place in the line, and the status goes with it.
test.each<[string, Partial<ConversationPreview>, isTyping?: boolean]>([
  ['Amal, Verified, Hi, Read', { isLastOwn: true, lastSyncStatus: 'read' }],
  [
    'Amal, Verified, Hi, Not sent',
    { isLastOwn: true, lastSyncStatus: 'failed' },
  ],
  // Of a text that isn't there yet, nothing has gone out.
  ['Amal, Verified, Hi', { isLastOwn: true, draft: 'Hi' }],
  ['Amal, Verified, Hi', { isLastOwn: true }, true],
])('a screen reader says %j of a row', (label, about, isTyping = false) =>
  expect(
    spokenChat(chat({ ...about, lastMessageAt: null }), {
      isVerified: true,
      line: 'Hi',
      isTyping,
    }),
  ).toBe(label),
);

// The name is split off once the name or the text is Arabic, so that the two can be laid out
// apart. Where both are Latin the first part is empty and the label stays in one piece.
test.each([
  ['Amal', 'إلى\nاللقاء', ['Amal', 'إلى\nاللقاء']],
  ['ليلى', 'شكرا', ['ليلى', 'شكرا']],
  ['Amal', 'See you', ['', 'Amal: See you']],
])('%s stands before %j as the list reads', (lastSenderName, said, parts) => {
  // Without `as const` the kind would widen to string, which `chat` doesn't accept.
  const about = { kind: 'group', lastSenderName, lastContent: said } as const;
  expect(partsOf(previewLabel(chat(about)))).toEqual(parts);
});

const CHATS = [
  chat({ id: 'new', unreadCount: 2 }),
  chat({ id: 'group', kind: 'group', title: 'Hikers' }),
  chat({ id: 'locked', unreadCount: 1 }),
  chat({ id: 'old', archivedAt: '2026-01-01T08:00:00.000Z', unreadCount: 1 }),
  chat({ id: 'locked and old', archivedAt: '2026-01-01T08:00:00.000Z' }),
];
/**
 * Kept apart from the previews, as a lock is no field of theirs. 'locked' has an unread message,
 * so it would turn up under 'unread' if the lock were not looked at first.
 */
const LOCKED = new Set(['locked', 'locked and old']);

// An open folder shows the locked chats whatever the filter: 'locked and old' has nothing unread
// and is archived, yet it is listed under 'unread'. Outside the folder even 'archived' leaves it
// out. The query is trimmed and its case ignored.
test.each<[Partial<ChatListView>, string[]]>([
  [{}, ['new', 'group']],
  [{ filter: 'unread' }, ['new']],
  [{ filter: 'direct' }, ['new']],
  [{ filter: 'groups' }, ['group']],
  [{ filter: 'archived' }, ['old']],
  [{ query: ' HIK' }, ['group']],
  [{ isFolderOpen: true, filter: 'unread' }, ['locked', 'locked and old']],
])('%j shows %j', (view, ids) => {
  const shown = visibleChats(CHATS, LOCKED, {
    filter: 'all',
    query: '',
    isFolderOpen: false,
    ...view,
  });
  expect(shown.map(({ id }) => id)).toEqual(ids);
});

test('a found text shows the words around it', () => {
  // With the space after them these words are 34 characters, and 30 are kept, so "one " falls away
  // and "…two three" begins the line. The blank line and the spaces before "Ferry" shrink to one
  // space.
  const words = 'one two three four five six seven';
  expect(foundWords(`${words}\n\n  Ferry at nine`, ' ferry')).toEqual({
    before: `…${`${words} `.slice(-30)}`,
    match: 'Ferry',
    after: ' at nine',
  });
  // Signs that mean something in a regular expression are looked for as they are.
  expect(foundWords('(a+b)', 'a+').match).toBe('a+');
  // The number is shown with a direction mark and no-break spaces, and a query typed with plain
  // spaces must find it all the same.
  expect(foundWords('Call +971 50 123 4567', 'call +971 5').match).toBe(
    'Call \u2066+971\u00a05',
  );
  // Without a match the whole text is in `before`, so that a row can still be drawn.
  expect(foundWords('gone', 'ferry')).toEqual({
    before: 'gone',
    match: '',
    after: '',
  });
});

test.each([
  ['اهلا 20', 'أهلًا ٢٠'],
  ['أُخْتي هدي', 'اختى هدى'],
  ['عائله', 'عائلة'],
])('whoever types %j finds %j', (query, text) => {
  // Both sides go through `searchKey`, which evens out hamzas, vowel marks, look-alike endings and
  // digits. `foundWords` must still give back the text's own spelling, though its length may
  // differ from the query's.
  expect(searchKey(`قال: ${text}.`)).toContain(searchKey(query));
  expect(foundWords(`قال: ${text}.`, query).match).toBe(text);
});

// Formatting signs and the hashtag are left out unless the query holds such a sign itself; then
// the text is shown as it was written.
test.each([
  ['at platform', ['Meet ', 'at platform', ' 4']],
  ['*platform', ['#hotel Meet at ', '*platform', ' 4*']],
  ['#hotel', ['', '#hotel', ' Meet at *platform 4*']],
  ['ferry', ['Meet at platform 4', '', '']],
])('a found message shows %j', (query, words) => {
  const message = textMessage('#hotel Meet at *platform 4*');
  // Compares by position, so it relies on the order of the fields in what `foundIn` returns.
  expect(Object.values(foundIn(message, query))).toEqual(words);
});

test('a mute ends with its time', () => {
  const muted = chat({ mutedUntil: '2026-01-01T09:00:00.000Z' });
  expect(isMuted(muted, Date.parse('2026-01-01T08:59:00Z'))).toBe(true);
  // The end itself no longer counts: at 09:00 sharp the chat is heard again.
  expect(isMuted(muted, Date.parse('2026-01-01T09:00:00Z'))).toBe(false);
});

// The order before and after, the first row that is seen; then by how many rows
// the list follows, which rows are seen elsewhere, and which pass the others.
test.each<[string, string, number, number, Record<string, number>, string]>([
  ['abcd', 'cabd', 0, 0, { c: 2, a: -1, b: -1 }, 'c'], // A message in c
  ['abcd', 'xabcd', 0, 0, { a: -1, b: -1, c: -1, d: -1 }, ''], // A new chat
  ['abcd', 'acd', 0, 0, { c: 1, d: 1 }, ''], // b archived
  ['abcd', 'bcad', 0, 0, { b: 1, c: 1, a: -2 }, 'a'], // a no longer pinned
  ['abcd', 'bacd', 0, 0, { b: 1, a: -1 }, 'b'],
  ['abcdef', 'fabcde', 0, 0, { f: 5, a: -1, b: -1, c: -1, d: -1 }, 'f'], // No one sees e
  ['abcdef', 'fabcde', 2, 1, { f: 6 }, ''], // Who reads at c stays there
  ['abcdef', 'cabdef', 2, 0, { c: 2, a: -1, b: -1 }, 'c'], // The first one seen
  ['abcdef', 'abdef', 2, 0, { d: 1, e: 1, f: 1 }, ''],
])('%s becomes %s', (before, now, firstSeen, followed, expected, inFront) => {
  const chats = (ids: string) => [...ids].map((id) => ({ id }));
  expect(rowsToFollow(chats(before), chats(now), firstSeen)).toBe(followed);
  const sight = { firstSeen, followed, inView: 4 };
  // A move is the old place less the new one, plus the rows followed: f from 5 to 0 gives 5, and 6
  // where the list follows by one. With four rows in view, e goes from 4 to 5 unseen and is left
  // out.
  const moves = rowMoves(chats(before), chats(now), sight);
  // A row that stays put is missing rather than 0, and so is one that had no place before, like x.
  expect(Object.fromEntries(moves)).toEqual(expected);
  expect(passing(moves).join('')).toBe(inFront);
});
