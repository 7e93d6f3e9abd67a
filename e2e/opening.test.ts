/*
 * Opens chats of many kinds on a slowed phone and demands that nothing in them moves, changes or
 * comes late. The chats are written straight into the phone's database, and a script put into the
 * page starts to follow the screen with each click. It compares the visible parts frame by frame
 * and leaves its findings in the promise unrest, which the test reads before it clicks again. At
 * the end the same script's set slid tells whether older messages slide when a new one comes, and
 * stay put under reduced motion.
 */
import { randomUUID } from 'node:crypto';

import type { Database } from 'libsql';
import { expect, test } from 'vitest';

import { slowDown } from './phone';
import { editDatabase } from './phoneDatabase';
import { type Photo, sendPhotos, takePhotos } from './photos';
import { openPhoneOf } from './signUp';
import { button, findByUsername, write } from './talk';

const MINUTE_MS = 60_000;
const PAGE_WITH_PREVIEW = 'https://recipes.example.com/lentils';

declare global {
  /** What moved, changed, came late or went in the chat opened last. */
  var unrest: Promise<string[]>;
  /** The messages that have slid away for another one. */
  var slid: Set<string>;
}

/**
 * Runs in the page before the application: follows each part of a chat that was
 * just opened from the first frame on in which it can be seen.
 */
function watchOpening(): void {
  const WATCHED_MS = 2_500;
  const PARTS =
    '[data-testid=message], [role=heading], [aria-live], [role=button], button, textarea, [role=link]';

  // A field is named by its value, so a draft that is filled in late counts as a change: the part
  // called field "" is reported as gone.
  function nameOf(part: Element): string {
    if (part instanceof HTMLTextAreaElement) return `field "${part.value}"`;
    return part.getAttribute('aria-label') ?? part.textContent.slice(0, 40);
  }
  /** A chat is seen a moment before it can be touched. */
  function asIfReachable<Result>(look: () => Result): Result {
    // What is inert can't be found by elementsFromPoint. It is lifted and put back within one
    // call, so no frame is drawn in between. The list is a fixed one and still holds the screens
    // after they stopped matching.
    const screens = document.querySelectorAll<HTMLElement>('[inert]');
    screens.forEach((screen) => (screen.inert = false));
    const result = look();
    screens.forEach((screen) => (screen.inert = true));
    return result;
  }
  // Keyed by name: where two parts share one, the later in the document is kept.
  function partsInView(): Map<string, string> {
    const parts = new Map<string, string>();
    for (const part of document.querySelectorAll(PARTS)) {
      const { left, top, width, height } = part.getBoundingClientRect();
      const [x, y] = [left + width / 2, top + height / 2];
      // The header's button lies over its words, which can be seen.
      const onTop = document
        .elementsFromPoint(x, y)
        .find((element) => !element.matches('[aria-label="View profile"]'));
      // Outside the window elementsFromPoint finds nothing, so parts that are scrolled away are
      // left out, as are those whose middle is covered by something unrelated.
      if (!onTop || !(part.contains(onTop) || onTop.contains(part))) continue;
      // Whole pixels, joined to a text that is easy to compare: 12.3 and 12.4 both become 12, so a
      // tiny difference is no unrest.
      const place = [left, top, width, height].map(Math.round).join();
      if (nameOf(part).trim() !== '') parts.set(nameOf(part), place);
    }
    return parts;
  }

  async function follow(): Promise<string[]> {
    const nextFrame = () => new Promise(requestAnimationFrame);
    const unrest: string[] = [];
    // The callback uses since and drawnAt, which are declared further down. It is first called
    // when they exist, since follow runs up to its first await without a break.
    const shifts = new PerformanceObserver((list) => {
      for (const { startTime } of list.getEntries())
        if (startTime > drawnAt)
          unrest.push(`layout shift after ${Math.round(startTime - since)} ms`);
    });
    shifts.observe({ type: 'layout-shift' });
    const known = new Map<string, string>();
    // Infinity keeps the observer quiet until the messages are there, as no shift can start later
    // than that.
    let [since, hasMessages, drawnAt] = [0, false, Infinity];
    while (since === 0 || performance.now() - since < WATCHED_MS) {
      await nextFrame();
      if (!document.querySelector('textarea')) continue;
      // Set once, in the first frame that has a text field. The 2,500 ms count from here and not
      // from the click, so a slow opening doesn't shorten the watch.
      since ||= performance.now();
      // hasMessages is set at the end of a round, so this is the time of the frame after the one
      // that first showed them. The minimum keeps it there.
      if (hasMessages) drawnAt = Math.min(drawnAt, performance.now());
      const now = asIfReachable(partsInView);
      const at = `after ${Math.round(performance.now() - since)} ms`;
      for (const [name, place] of known) {
        // A part that moved is reported and forgotten, then noted below at its new place, so one
        // move isn't told again in each later frame. Once the messages are there, it is also told
        // as having come.
        if (now.get(name) === place) continue;
        unrest.push(`${name}: ${place} -> ${now.get(name) ?? 'gone'} ${at}`);
        known.delete(name);
      }
      for (const [name, place] of now) {
        // The messages come together. What the server says has its room.
        const mayCome = !hasMessages || ['online', 'Encrypted'].includes(name);
        if (!known.has(name) && !mayCome) unrest.push(`${name}: came ${at}`);
        known.set(name, place);
      }
      // A slow phone lays them out a moment before it shows them.
      const messages = document.querySelectorAll('[data-testid=message]');
      // Stays true once it is. An empty chat has no message to wait for, so its notice counts
      // instead.
      hasMessages ||=
        now.has('No messages yet') ||
        [...messages].some((message) => now.has(nameOf(message)));
    }
    shifts.disconnect();
    return unrest;
  }
  // Listens in the capture phase, so following begins before the clicked element's own handlers
  // run. Each click replaces the promise, the one on 'Go back' too.
  addEventListener('click', () => (globalThis.unrest = follow()), true);

  globalThis.slid = new Set();
  const animate = Reflect.get(Element.prototype, 'animate');
  Element.prototype.animate = function (...how) {
    const message = this.querySelector('[role=article]');
    // Looks for a message inside the animated element, so what is gathered are the texts of rows
    // that move, and other animations are passed on unnoted.
    if (message) slid.add(message.textContent);
    return animate.apply(this, how);
  };
}

type Chat = {
  name: string;
  texts?: string[];
  /**
   * A number of texts and not a place: with 4 of 30, those at 26 to 29 are unread.
   */
  unread?: number;
  /** By the place of a text. */
  pinned?: number;
  reactedTo?: number;
  /**
   * The place of the text that is an answer. It answers the one four places earlier, 27 the one at
   * 23, so it must be at least 4.
   */
  answers?: number;
  edited?: number;
  draft?: string;
  /** In the place of its newest texts. */
  hasPhotos?: boolean;
};

const SMALL_TALK = Array.from(
  { length: 30 },
  (_, place) => `We talked about this ${place} times`,
);
/**
 * The test finds each row by its name and keeps the findings under it, so no name may be part of
 * what another row says.
 */
const CHATS: Chat[] = [
  { name: 'Pinned Words', texts: SMALL_TALK, pinned: 3 },
  { name: 'Much to Read', texts: SMALL_TALK, unread: 4 },
  {
    name: 'All Marks',
    texts: SMALL_TALK,
    reactedTo: 28,
    answers: 27,
    edited: 26,
  },
  { name: 'Many Photos', texts: SMALL_TALK, hasPhotos: true },
  { name: 'A Link', texts: [...SMALL_TALK, PAGE_WITH_PREVIEW, 'Looks good'] },
  { name: 'ليلى حداد', texts: ['أهلا', 'كيف حالك اليوم؟', 'الحمد لله'] },
  {
    name: 'Somebody With a Name That Is Longer Than Any Telephone',
    texts: ['Hi'],
  },
  { name: 'Nobody Wrote' },
  {
    name: 'Half a Letter',
    texts: SMALL_TALK,
    draft: 'Dear friend,\n\nyou asked me\nwhat I think',
  },
  {
    name: 'Everything at Once',
    texts: SMALL_TALK,
    pinned: 2,
    unread: 3,
    reactedTo: 29,
    draft: 'I am\nlate',
  },
];

function addChats(database: Database, photos: Photo[]): void {
  const { user_id: ownUserId } = database
    .prepare('SELECT user_id FROM local_account_owner')
    .get() as { user_id: string };
  const add = (table: string, row: Record<string, unknown>) =>
    database
      .prepare(
        `INSERT INTO ${table} (${Object.keys(row).join()})
         VALUES (${Object.keys(row).fill('?').join()})`,
      )
      .run(...Object.values(row));
  for (const [place, chat] of CHATS.entries()) {
    const [id, peer] = [randomUUID(), randomUUID()];
    const { texts = [] } = chat;
    // The first chat ends one hour ago, the second two, and so on. Their texts lie a minute apart,
    // about 30 at most, so no chat reaches into the time of the next and the list keeps this
    // order.
    const end = Date.now() - (place + 1) * 60 * MINUTE_MS;
    const timeOf = (index: number) =>
      new Date(end - (texts.length - index) * MINUTE_MS).toISOString();
    const at = timeOf(texts.length);
    add('profiles', {
      id: peer,
      username: `person_${place}`,
      display_name: chat.name,
      created_at: at,
      updated_at: at,
    });
    add('conversations', {
      id,
      kind: 'direct',
      title: chat.name,
      created_by: ownUserId,
      created_at: at,
      updated_at: at,
      peer_user_id: peer,
      encryption_version: 1,
      current_epoch: 1,
    });
    // Made before the rows, so that an answer can name the message it belongs to.
    const ids = texts.map(() => randomUUID());
    for (const [index, content] of texts.entries()) {
      const message = ids[index];
      const isUnread = index >= texts.length - (chat.unread ?? 0);
      // What is unread is always from the other person. Of the rest, each third is the owner's
      // own: 0, 3, 6.
      const isOwn = !isUnread && index % 3 === 0;
      if (!isUnread)
        add('local_message_state', {
          message_id: message,
          is_read: 1,
          created_at: at,
        });
      add('messages', {
        id: message,
        client_message_id: `c-${message}`,
        conversation_id: id,
        sender_id: isOwn ? ownUserId : peer,
        content,
        created_at: timeOf(index),
        sync_status: 'read',
        reply_to_message_id: chat.answers === index ? ids[index - 4] : null,
        edited_at: chat.edited === index ? at : null,
        pinned_at: chat.pinned === index ? at : null,
      });
      if (chat.reactedTo === index)
        add('message_reactions', {
          message_id: message,
          user_id: peer,
          conversation_id: id,
          emoji: '👍',
          created_at: at,
        });
    }
    if (chat.hasPhotos) sendPhotos(database, id, photos);
    if (chat.draft)
      add('drafts', {
        conversation_id: id,
        content: chat.draft,
        updated_at: at,
      });
  }
}

test('a chat stands still from its first frame on, until something new comes', async () => {
  const [{ page, context, username }, { page: omar }] = await Promise.all([
    openPhoneOf('Amal Haddad'),
    openPhoneOf('Omar Darwish'),
  ]);
  await findByUsername(omar, username, 'Amal Haddad');
  await write(omar, 'I am here');
  await page.getByText('I am here').waitFor();
  // Runs only in documents loaded from now on, and unrest and slid exist only there.
  await page.addInitScript(watchOpening);
  const photos = await takePhotos(page, 12);
  await editDatabase(page, (database) => addChats(database, photos));
  // The server knows nothing of what was added here.
  await context.route(/message_reactions/, (route) => route.abort());
  await context.route(PAGE_WITH_PREVIEW, (route) =>
    route.fulfill({
      contentType: 'text/html',
      headers: { 'access-control-allow-origin': '*' },
      body: '<title>Lentils</title>',
    }),
  );
  await page.getByText('Nobody Wrote').waitFor();
  await page.waitForTimeout(4_000);
  await slowDown(page);

  const moved: Record<string, string[]> = {};
  for (const { name } of [{ name: 'Omar Darwish' }, ...CHATS]) {
    await page.getByTestId('chat-row').filter({ hasText: name }).click();
    // evaluate waits for the promise, so the chat stays open until it has been watched to the end.
    moved[name] = await page.evaluate(() => unrest);
    await button(page, 'Go back').click();
    await page.getByText('Omar Darwish').waitFor();
  }
  // All chats are compared at once, so a failure shows what moved in each of them and not just in
  // the first.
  const nothing = Object.fromEntries(
    Object.keys(moved).map((name) => [name, []]),
  );
  expect(moved).toEqual(nothing);

  await page
    .getByTestId('chat-row')
    .filter({ hasText: 'Omar Darwish' })
    .click();
  for (const [sender, reducedMotion] of [
    [page, 'no-preference'],
    [omar, 'no-preference'],
    [omar, 'reduce'],
  ] as const) {
    await page.emulateMedia({ reducedMotion });
    // Forgets what slid for the message before, so that each round sees only its own.
    await page.evaluate(() => slid.clear());
    const text = `${sender === page ? 'Sent' : 'Received'}, ${reducedMotion}`;
    await write(sender, text);
    await page.getByRole('article').filter({ hasText: text }).waitFor();
    // Gives the page one more frame to start its animations before they are read.
    await page.evaluate(() => new Promise(requestAnimationFrame));
    const moved = await page.evaluate(() => [...slid].join());
    if (reducedMotion === 'reduce') expect(moved).toBe('');
    else
      expect(moved).toMatch(
        new RegExp(`I am here.*${text}|${text}.*I am here`),
      );
  }
});
