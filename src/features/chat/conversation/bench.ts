/*
 * Drives the running application in a browser and holds its speed to limits: how soon chats open,
 * how smoothly they scroll and how few rows are drawn anew. One page, opened once, serves all the
 * tests; each begins with a fresh load, and those that need special chats write them into the
 * database first. Touches go in as raw events, while the page's global `measures` takes the times
 * of opening and of frames, to be fetched afterwards. The helpers rely on each other's end state:
 * a chat is opened from the list, so goBack has to come before the next one. Results go to
 * `within`, either against a fixed limit or as a ratio to a plainer case from the same test.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, test } from 'vitest';

import { watchChat } from '../../../../e2e/chatMeasures';
import {
  openPhoneInUse,
  pause,
  type PhoneInUse,
} from '../../../../e2e/phoneInUse';
import {
  gatherGroups,
  giveHistory,
  giveTasks,
  sendCards,
  sendFiles,
} from '../../../../e2e/longUse';
import { sendPhotos, takePhotos } from '../../../../e2e/photos';
import { editDatabase } from '../../../../e2e/phoneDatabase';
import { write } from '../../../../e2e/talk';
import { letPageTap } from '../../../../e2e/tapInPage';
import { takeVoices } from '../../../../e2e/voices';
import { middleOf, within } from '../../../../test/measure';

const LONG_CHAT = 10_000;
/** How far back the finger goes, and what that is on the screen. */
const SCROLLED_BACK = 5_000;
/**
 * Turns numbers of messages into distances: 5,000 messages back count as 5,000 * 80 = 400,000
 * points of list height.
 */
const ROW_HEIGHT = 80;
/** Some 600 messages, which no single pull reaches. */
const FAR_BACK = 50_000;
/** Of photos, of voice messages, and of texts. */
const CHATS_OF_EACH = 8;
/** Of cards, and of tasks; with as many of texts all of them in view together. */
const CHATS_IN_VIEW = 2;
/** As many messages as a chat reads when it opens. */
const PAGE = 40;
/**
 * Length of the history given to the long chats of the last but one test; their short counterparts
 * get PAGE * 4 = 160.
 */
const MOVED = 100_000;

/**
 * Set once in beforeAll and shared by every helper below, so nothing here may run before that or
 * beside another test.
 */
let phone: PhoneInUse;
let page: Page;

// The init scripts run in each document loaded from here on, before its own scripts. They have to
// be registered before startAnew loads the application for the first test.
beforeAll(async () => {
  phone = await openPhoneInUse({ watch: watchChat, withFriend: LONG_CHAT });
  page = phone.page;
  await page.setViewportSize({ width: 390, height: 800 });
  await page.addInitScript(letPageTap);
  await page.addInitScript(tapWhenListStands);
}, 300_000);

// The question mark matters when opening failed: phone is then still undefined, and closing it
// would throw a second error over the first.
afterAll(() => phone?.close());

type Point = { x: number; y: number };
/**
 * Without a point the list of touches is empty, which is how the protocol says that the last
 * finger was lifted.
 */
const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', point?: Point) =>
  phone.devtools.send('Input.dispatchTouchEvent', {
    type,
    touchPoints: point ? [point] : [],
  });

/** As a finger does it: a tester's own tap makes the page work as well. */
async function tap({ x, y }: Point): Promise<void> {
  await touch('touchStart', { x, y });
  await pause(60);
  await touch('touchEnd');
}

/**
 * A locator, not a list of elements: it is looked up anew at each use, so it stays valid when the
 * page is loaded again.
 */
const rows = () => page.getByTestId('chat-row');

async function middleOfRow(row: Locator): Promise<Point> {
  // The place is read once and tapped later, so the list must have come to rest before this is
  // called.
  const box = await row.boundingBox();
  if (!box) throw new Error('The row has gone');
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
}

const openChat = async (row: Locator) => openChatAt(await middleOfRow(row));

async function openChatAt(point: Point): Promise<number> {
  await tap(point);
  await page.waitForURL('**/conversation/**');
  // The page reports the time it took itself. The pause comes after that and isn't part of the
  // result; it lets the chat finish its work before the caller goes on.
  const ms = await page.evaluate(() => measures.opened());
  await pause(1_500);
  return ms;
}

/** A row that a finger reaches: they don't stand in the order of the list. */
const rowInView = () =>
  rows().evaluateAll((all) =>
    all.findIndex((row) => {
      // The index found here is handed to rows().nth, so it must be taken after the last scroll:
      // scrolling can change which rows are in the document and in what order.
      const { top } = row.getBoundingClientRect();
      return top > 200 && top < 450;
    }),
  );

async function isInView(row: Locator): Promise<boolean> {
  // Counted first, because boundingBox would wait for a row that isn't in the document yet instead
  // of answering null.
  const box = (await row.count()) > 0 ? await row.boundingBox() : null;
  return box !== null && box.y > 180 && box.y < 500;
}

/** The row of a chat further down. */
async function scrollTo(title: string): Promise<Locator> {
  // Exact, or "Person 1" would also match "Person 10".
  const row = rows().filter({ has: page.getByText(title, { exact: true }) });
  // Goes only downwards, so the row must not lie above what is in view, and the mouse must already
  // be over the list once a wheel turn is needed. A turn of 150 is less than the 320 points that
  // isInView accepts, so a row can't slip past between two looks. A title that isn't in the list
  // keeps this going until the test times out.
  while (!(await isInView(row))) {
    await page.mouse.wheel(0, 150);
    await pause(300);
  }
  return row;
}

async function goBack(): Promise<void> {
  await page.goBack();
  // The list has to stand and be at rest before the next step reads the place of a row.
  await rows().first().waitFor();
  await pause(1_000);
}

type Pull = { up?: boolean; restMs?: number };

/** Resting the finger before it is lifted leaves the list where it is. */
async function pullDown({ up = false, restMs = 0 }: Pull = {}): Promise<void> {
  // Downwards the finger goes from y = 80 to 560. With `up` the same way is mirrored, from 640 -
  // 80 = 560 to 640 - 560 = 80.
  const pointAt = (way: number) => ({ x: 180, y: up ? 640 - way : way });
  await touch('touchStart', pointAt(80));
  for (let way = 140; way <= 560; way += 60) {
    // Not awaited, so that a busy page can't slow the finger: eight moves of 60 points, 14 ms
    // apart. Waiting for each answer would turn a quick pull into a slow one just when the page is
    // slowest.
    void touch('touchMove', pointAt(way));
    await pause(14);
  }
  // With no rest the finger is lifted in full motion and the list runs on by itself.
  await pause(restMs);
  await touch('touchEnd');
}

/**
 * The chat with the friend, which beforeAll filled with LONG_CHAT messages.
 */
const longChat = () => rows().filter({ hasText: 'Omar Nasser' });

/**
 * The middle of the first one with this text, once it is there. The tester isn't
 * asked to find it: from then on it would listen to every touch of the page, and a
 * finger that scrolls waits for that.
 */
async function findUnheard(testId: string, text = ''): Promise<Point> {
  const place = await page.evaluate(
    ([testId, text]) => {
      // This function runs in the page, so it can use only what is passed to it, not the values of
      // this module.
      const found = [
        ...document.querySelectorAll(`[data-testid=${testId}]`),
      ].find(({ textContent }) => textContent.includes(text));
      if (!found) return null;
      const { x, y, width, height } = found.getBoundingClientRect();
      return { x: x + width / 2, y: y + height / 2 };
    },
    [testId, text] as const,
  );
  if (place) return place;
  // Looks again every 100 ms without an end of its own; if the element never comes, the test's
  // timeout ends it.
  await pause(100);
  return findUnheard(testId, text);
}

async function openLongChatUnheard(): Promise<void> {
  // startAnew has already asked the tester for a row in the document that is open now. A new
  // document begins without those listeners, and from here on only findUnheard looks for anything.
  await page.goto('about:blank');
  await page.goto(new URL('/', phone.bareUrl).href);
  const place = await findUnheard('chat-row', 'Omar Nasser');
  await pause(5_000);
  await openChatAt(place);
}

async function openHistoryUnheard(): Promise<void> {
  // The blank page between makes this a full load. Going from one address to another that differs
  // only after the # would keep the old document.
  await page.goto('about:blank');
  await page.goto(`${phone.bareUrl}#history`);
  await findUnheard('message');
  await pause(1_000);
}

/** The application, at rest. */
async function startAnew(): Promise<void> {
  await page.goto('about:blank');
  await page.goto(new URL('/', phone.bareUrl).href);
  await longChat().waitFor();
  // Gives what the application does after its start time to finish, so that it doesn't fall into
  // the first measurement.
  await pause(5_000);
}

beforeEach(startAnew);
// Many tests end while still slowed, and a failing one may stop anywhere. Without this the next
// startAnew would run on a slowed page and its pause might be too short.
afterEach(() => phone.speedUp());

async function openBareChat(): Promise<void> {
  await page.goto('about:blank');
  await page.goto(`${phone.bareUrl}#chat`);
  await page.getByTestId('bare-button').waitFor();
  await pause(1_000);
}

/** Until the messages stand that the page opens by this tap. */
async function timeOfTap(point: Point): Promise<number> {
  // The page taps by itself, at a time 300 ms ahead, when this call is over and no longer keeps
  // the page busy. The pause of 2.5 s has to outlast both that delay and the opening.
  await page.evaluate((at) => tapAt(at, performance.now() + 300), point);
  await pause(2_500);
  return page.evaluate(() => measures.opened());
}

/** Runs in the page before the application: taps there soon after the list stands. */
function tapWhenListStands(): void {
  // Left in the session storage by the previous document, which survives a new load in the same
  // tab. It is removed at once, so that one request leads to one tap and later loads find nothing.
  const point = sessionStorage.getItem('tap');
  if (!point) return;
  sessionStorage.removeItem('tap');
  const look = () => {
    const row = document.querySelector('[data-testid=chat-row]');
    requestAnimationFrame(
      // The next frame begins when this one can be seen.
      row?.checkVisibility()
        ? () => tapAt(JSON.parse(point) as Point, performance.now() + 300)
        : look,
    );
  };
  look();
}

const FIRST_THREE = ['Omar Nasser', 'Person 0', 'Person 1'];

// Five turns give 15 times each for the bare rows and for the first three chats, 20 for chats
// further down and 5 for a tap right after the start. All of them are taken while slowed.
test('a chat opens nearly as soon as bare rows, wherever it stands', async () => {
  const bare: number[] = [];
  const first: number[] = [];
  const further: number[] = [];
  const early: number[] = [];
  // In turns, so that the machine is as busy for all.
  for (let turn = 0; turn < 5; turn += 1) {
    await openBareChat();
    await phone.slowDown();
    const button = await middleOfRow(page.getByTestId('bare-button'));
    for (let count = 0; count < 3; count += 1) {
      bare.push(await timeOfTap(button));
      await tap(button);
      await pause(500);
    }
    // Loading the application isn't measured here, so it runs at full speed; only the taps after
    // it are slowed.
    await phone.speedUp();

    await startAnew();
    // Remembered for the tap after the next load, when the first row stands in the same place.
    const top = await middleOfRow(longChat());
    await phone.slowDown();
    for (const title of FIRST_THREE) {
      first.push(await timeOfTap(await middleOfRow(await scrollTo(title))));
      await goBack();
      await pause(2_000);
    }
    // A wheel turn goes to whatever lies under the mouse, so it has to be over the list before
    // scrollTo turns the wheel.
    await page.mouse.move(180, 300);
    for (let count = 0; count < 4; count += 1) {
      // Each only once: chats that were open stay in memory.
      const row = await scrollTo(`Person ${10 + turn * 4 + count}`);
      await pause(1_000);
      further.push(await timeOfTap(await middleOfRow(row)));
      await goBack();
    }

    // Read by tapWhenListStands in the next document. This load happens while still slowed, so the
    // tap meets an application that is busy starting, which is why its limit is far wider than the
    // others.
    await page.evaluate((point) => {
      sessionStorage.setItem('tap', JSON.stringify(point));
    }, top);
    await page.goto('about:blank');
    await page.goto(new URL('/', phone.bareUrl).href);
    await pause(5_000);
    early.push(await page.evaluate(() => measures.opened()));
    await phone.speedUp();
  }
  // With a middle time of 50 ms for the bare rows, the three limits below come to 150, 200 and 900
  // ms.
  const beside = (times: number[]) => middleOf(times) / middleOf(bare);
  console.info(`tap to 14 bare rows: ${middleOf(bare)} ms`);
  within('tap to one of the first three / bare rows', beside(first), 3);
  within('tap to one further down / bare rows', beside(further), 4);
  within('0.3 s after the list stands / bare rows', beside(early), 18);
});

/**
 * How long a frame takes on average while the finger scrolls. They last whole
 * refreshes of the screen, so that the slowest of them differ from run to run.
 */
async function frameTime(scroll: () => Promise<void>): Promise<number> {
  // Sets its own rate instead of calling slowDown; speedUp takes it back.
  await phone.devtools.send('Emulation.setCPUThrottlingRate', { rate: 6 });
  await page.evaluate(() => measures.start({ framesOnly: true }));
  await scroll();
  const { frameMs } = await page.evaluate(() => measures.stop());
  await phone.speedUp();
  // The mean, not the middle: frames of 16, 16 and 34 ms give 22, where the middle value of 16
  // would hide the slow one.
  return frameMs.reduce((sum, ms) => sum + ms, 0) / frameMs.length;
}

async function scrollBack(): Promise<void> {
  let height = 0;
  while (height < SCROLLED_BACK * ROW_HEIGHT) {
    // The height is asked for only after every ten pulls, so that asking seldom disturbs the
    // frames being timed. The list grows as older messages are read, and its height tells how far
    // back that has come.
    for (let drag = 0; drag < 10; drag += 1) await pullDown();
    ({ height } = await page.evaluate(() => measures.place()));
  }
}

/** Stops before its end. */
async function scrollBareList(): Promise<void> {
  for (let drag = 0; drag < 50; drag += 1) await pullDown({ up: true });
}

// The bare list is timed both before and after the chat and the two are averaged, so a machine
// that slowly gets busier doesn't count against the chat. With 17 and 19 ms the bare frame is 18,
// and the chat may take up to 36.
test('scrolling back is nearly as smooth as in a bare list', async () => {
  await openHistoryUnheard();
  const before = await frameTime(scrollBareList);
  await openLongChatUnheard();
  const own = await frameTime(scrollBack);
  await openHistoryUnheard();
  const bare = (before + (await frameTime(scrollBareList))) / 2;
  console.info(`a frame: ${own} against ${bare} ms`);
  within('a frame / one of the bare list', own / bare, 2);
});

/** With one pull after the other, however far each of them leads. */
async function goFarBack(pull?: Pull) {
  let isThere = false;
  // The page has to be watching before the first pull, or the beginning of the way would be
  // missed. `finally` also ends the pulling when the watch fails, and the returned promise then
  // carries that error to the caller.
  const way = page.evaluate((far) => measures.moved(far), FAR_BACK);
  void way.finally(() => {
    isThere = true;
  });
  while (!isThere) await pullDown(pull);
  return way;
}

test('the same way back takes little longer than in a bare list', async () => {
  const own: number[] = [];
  const bare: number[] = [];
  const stood: number[] = [];
  for (let turn = 0; turn < 5; turn += 1) {
    await openHistoryUnheard();
    await phone.slowDown();
    // The bare list is pulled upwards and the chat downwards, since older messages lie above; the
    // distance to cover is the same for both.
    bare.push((await goFarBack({ up: true })).ms);
    await phone.speedUp();
    await openLongChatUnheard();
    await phone.slowDown();
    const { ms, stoodMs } = await goFarBack();
    own.push(ms);
    stood.push(stoodMs);
    await phone.speedUp();
  }
  console.info(`the way back: ${middleOf(own)} against ${middleOf(bare)} ms`);
  within('the way back / bare list', middleOf(own) / middleOf(bare), 1.3);
  within('without new rows at any place', middleOf(stood), 200, 'ms');
});

test('a chat opens at once', async () => {
  await phone.slowDown();
  const known: number[] = [];
  const unknown: number[] = [];
  for (let round = 0; round < 6; round += 1)
    for (let row = 0; row < 4; row += 1) {
      const ms = await openChat(rows().nth(row));
      // The first round brings the four chats into memory and isn't counted, which leaves 5 * 4 =
      // 20 times.
      if (round > 0) known.push(ms);
      await goBack();
    }
  await page.mouse.move(180, 300);
  // Leaves the top of the list behind; each round then moves on by 300, to rows that haven't been
  // opened yet.
  await page.mouse.wheel(0, 3_000);
  for (let round = 0; round < 8; round += 1) {
    await page.mouse.wheel(0, 300);
    await pause(1_500);
    unknown.push(await openChat(rows().nth(await rowInView())));
    await goBack();
  }
  within('tap to messages, from memory', middleOf(known), 100, 'ms');
  within('tap to messages, further down', middleOf(unknown), 250, 'ms');
});

test('however many chats were opened, the next one opens as soon', async () => {
  await phone.slowDown();
  await page.mouse.move(180, 300);
  const times: number[] = [];
  // All of them hold the same texts. The first of the list are read ahead.
  for (let chat = 10; chat < 40; chat += 1) {
    times.push(await openChat(await scrollTo(`Person ${chat}`)));
    await goBack();
  }
  // The middle of chats 1 to 10, 11 to 20 and 21 to 30. Only the outer two are compared: if the
  // first ten take 100 ms, the last ten may take 115.
  const tens = [0, 10, 20].map((at) => middleOf(times.slice(at, at + 10)));
  console.info(`new chats, by tens: ${tens.map(Math.round).join(', ')} ms`);
  const [first = NaN, , last = NaN] = tens;
  within('the last ten of thirty / the first', last / first, 1.15);
});

test('a text of very many lines keeps its chat shut no longer than others', async () => {
  await editDatabase(page, (database) => {
    // Every other line is Arabic, so the writing direction changes with each line. Joined, this
    // makes 40,000 letters and 39,999 line breaks. It replaces the newest message of the chat,
    // which is in view as soon as the chat opens.
    const lines = Array.from({ length: 40_000 }, (_, place) =>
      place % 2 === 0 ? 'a' : 'ا',
    );
    database
      .prepare(
        `UPDATE messages SET content = ?, encryption_version = 0 WHERE id = (
           SELECT m.id FROM messages AS m JOIN conversations AS c
             ON c.id = m.conversation_id
           WHERE c.title = 'Person 1' ORDER BY m.created_at DESC LIMIT 1)`,
      )
      .run(lines.join('\n'));
  });
  await rows().first().waitFor();
  await pause(5_000);
  await phone.slowDown();
  const plain = await openChat(await scrollTo('Person 2'));
  await goBack();
  const long = await openChat(await scrollTo('Person 1'));
  within('tap to a text of 40,000 lines / others', long / plain, 2);
});

test('writing and receiving draw only what changes', async () => {
  // The first chat after a start also loads what draws all of them.
  await openChat(longChat());
  await goBack();
  await phone.slowDown();
  within('tap to a chat of 10,000', await openChat(longChat()), 250, 'ms');
  await page.getByLabel('Write a message...').click();
  await page.evaluate(() => measures.start());
  await page.keyboard.type('Are you there already', { delay: 60 });
  const typed = await page.evaluate(() => measures.stop());
  within('key press to letter', middleOf(typed.keyMs), 16, 'ms');
  within('rows drawn by typing', typed.redrawn.length, 0, 'rows');

  // Not measured. It makes sure that "Two" follows another message just received, so that only the
  // effect of one more message is counted.
  await write(phone.friend, 'One');
  await page.getByText('One', { exact: true }).waitFor();
  await pause(2_000);
  await page.evaluate(() => measures.start());
  await write(phone.friend, 'Two');
  await page.getByText('Two', { exact: true }).waitFor();
  await pause(2_000);
  const received = await page.evaluate(() => measures.stop());
  // A set, because a row drawn twice is listed twice. One other row is allowed.
  within(
    'other rows drawn by a received message',
    new Set(received.redrawn).size,
    1,
    'rows',
  );
});

test('scrolling back never shows a blank screen', async () => {
  await phone.slowDown();
  await openChat(longChat());
  await page.evaluate(() => measures.start());
  await scrollBack();
  const { covered } = await page.evaluate(() => measures.stop());
  // Each entry is the share of the chat that was covered in one frame: 1, 0.8 and 0.4 would count
  // as one blank frame.
  const blank = covered.filter((part) => part < 0.5).length;
  within('frames with less than half of the chat', blank, 0, 'frames');

  // The finger rests before it is lifted, so the list has no speed left. Whatever moves it in the
  // next two seconds is then the arrival of older messages and not the pull.
  await pullDown({ restMs: 300 });
  const before = await page.evaluate(() => measures.place());
  await pause(2_000);
  const after = await page.evaluate(() => measures.place());
  const moved = Math.abs(after.top - before.top);
  within('moved by older messages that came', moved, 1, 'points');
});

/**
 * The order decides what a chat holds: its number modulo 3 is the place in here. Person 0 has
 * photos, Person 1 voice messages, Person 2 texts, Person 3 photos again.
 */
const KINDS = ['photos', 'voices', 'texts'] as const;

test('chats of photos and of voice messages open as quickly as those of texts', async () => {
  const photos = await takePhotos(page, CHATS_OF_EACH * PAGE);
  const voices = await takeVoices(page, CHATS_OF_EACH * PAGE);
  await editDatabase(page, (database) => {
    const chatOf = (number: number) =>
      database
        .prepare('SELECT id FROM conversations WHERE title = ?')
        .get(`Person ${number}`) as { id: string };
    for (let chat = 0; chat < CHATS_OF_EACH; chat += 1) {
      // Each chat gets 40 of its own: chat 2 takes the photos and voices from 80 up to 120, for
      // Person 6 and Person 7.
      const part = [chat * PAGE, (chat + 1) * PAGE] as const;
      const number = chat * KINDS.length;
      sendPhotos(database, chatOf(number).id, photos.slice(...part));
      sendFiles(database, chatOf(number + 1).id, voices.slice(...part));
    }
  });
  await rows().first().waitFor();
  await pause(5_000);
  await phone.slowDown();
  await page.mouse.move(180, 300);
  const times: Record<(typeof KINDS)[number], number[]> = {
    photos: [],
    voices: [],
    texts: [],
  };
  const played: Played[] = [];
  for (let chat = 0; chat < CHATS_OF_EACH * KINDS.length; chat += 1) {
    const row = await scrollTo(`Person ${chat}`);
    const kind = KINDS[chat % KINDS.length] ?? 'texts';
    times[kind].push(await openChat(row));
    // Has to come before goBack, since it needs the chat still open. Its time isn't part of the
    // opening.
    if (kind === 'voices') played.push(await playVoice());
    await goBack();
  }
  const texts = middleOf(times.texts);
  for (const kind of ['photos', 'voices'] as const)
    within(`${kind} / texts`, middleOf(times[kind]) / texts, 1.2);
  within('tap to sound', middleOf(played.map(({ ms }) => ms)), 200, 'ms');
  const redrawn = middleOf(played.map(({ rows }) => rows));
  within('rows drawn while a voice message plays', redrawn, 0, 'rows');
});

test('a chat of cards opens as quickly as one of texts, and only those in sight ask', async () => {
  // Begins behind the 24 chats of the test before: Person 24 to 27, with cards in 25 and 27. The
  // tests below take other numbers in the same way, so that what one writes into its chats doesn't
  // mix with another's.
  const first = CHATS_OF_EACH * KINDS.length;
  const titles = Array.from(
    { length: CHATS_IN_VIEW * 2 },
    (_, place) => `Person ${first + place}`,
  );
  const hasCards = (title: string) => titles.indexOf(title) % 2 === 1;
  await editDatabase(page, (database) => {
    for (const title of titles.filter(hasCards)) {
      const { id } = database
        .prepare('SELECT id FROM conversations WHERE title = ?')
        .get(title) as { id: string };
      sendCards(database, id, PAGE);
    }
  });
  await rows().first().waitFor();
  await pause(5_000);
  // Keyed by the body of the request, so a card that asks the same thing twice counts once.
  // Emptied before each opening, which makes it hold the questions of one chat.
  const asked = new Set<string | null>();
  page.on('request', (request) => {
    if (/rpc\/(poll|event|checklist|ttt)_/.test(request.url()))
      asked.add(request.postData());
  });
  await phone.slowDown();
  await page.mouse.move(180, 300);
  const cards: number[] = [];
  const texts: number[] = [];
  const unseen: number[] = [];
  // The first time only opens them, so that they have been open before.
  for (const [place, title] of Array<string[]>(5)
    .fill(titles)
    .flat()
    .entries()) {
    asked.clear();
    const ms = await openChat(await scrollTo(title));
    // Five rounds over four chats are 20 openings. The first four are left out, so 8 times remain
    // for each kind.
    if (place >= titles.length) (hasCards(title) ? cards : texts).push(ms);
    if (hasCards(title)) {
      await pause(2_000);
      const seen = await page.getByTestId('message').evaluateAll(
        (all) =>
          all.filter((row) => {
            // A row that is only partly in sight counts as seen.
            const { top, bottom } = row.getBoundingClientRect();
            return bottom > 0 && top < innerHeight;
          }).length,
      );
      // Seven questions with six rows in sight give 1. Fewer questions than rows give a negative
      // number, which is fine; only the highest is checked below.
      unseen.push(asked.size - seen);
    }
    await goBack();
  }
  within('cards / texts', middleOf(cards) / middleOf(texts), 1.2);
  within('cards out of sight that ask', Math.max(...unseen), 0, 'cards');
});

test('a chat full of tasks opens as quickly as one without', async () => {
  // 8 * (3 + 2) + 2 * 2 = 44, so Person 44 to 47, with tasks in 45 and 47.
  const first = CHATS_OF_EACH * (KINDS.length + 2) + 2 * CHATS_IN_VIEW;
  const titles = Array.from(
    { length: CHATS_IN_VIEW * 2 },
    (_, place) => `Person ${first + place}`,
  );
  const hasTasks = (title: string) => titles.indexOf(title) % 2 === 1;
  await editDatabase(page, (database) => {
    for (const title of titles.filter(hasTasks)) {
      const { id } = database
        .prepare('SELECT id FROM conversations WHERE title = ?')
        .get(title) as { id: string };
      giveTasks(database, id, PAGE);
    }
  });
  await rows().first().waitFor();
  await pause(5_000);
  await phone.slowDown();
  await page.mouse.move(180, 300);
  const times: Record<'with' | 'without', number[]> = { with: [], without: [] };
  // The first time only opens them, so that they have been open before.
  for (const [place, title] of Array<string[]>(5)
    .fill(titles)
    .flat()
    .entries()) {
    const ms = await openChat(await scrollTo(title));
    if (place >= titles.length)
      times[hasTasks(title) ? 'with' : 'without'].push(ms);
    await goBack();
  }
  within('tasks / none', middleOf(times.with) / middleOf(times.without), 1.1);
});

/** Until so many older messages have come that the finger keeps going back. */
async function timeToOlder(): Promise<number> {
  // The tester's clock, not the page's: the way to the page and the pauses are included. That is
  // the same for both kinds of chat, and only their ratio is used.
  const since = performance.now();
  const { height: first } = await page.evaluate(() => measures.place());
  let height = first;
  // Two pages more: 2 * 40 * 80 = 6,400 points of height. A chat without that many older messages
  // would never get there.
  while (height < first + 2 * PAGE * ROW_HEIGHT) {
    await page.mouse.wheel(0, -2_000);
    await pause(20);
    ({ height } = await page.evaluate(() => measures.place()));
  }
  return performance.now() - since;
}

test('a chat with a long moved one above it opens and goes back as quickly', async () => {
  // Person 52 to 55, with the long history in 53 and 55.
  const first = CHATS_OF_EACH * (KINDS.length + 3) + 2 * CHATS_IN_VIEW;
  const titles = Array.from(
    { length: CHATS_IN_VIEW * 2 },
    (_, place) => `Person ${first + place}`,
  );
  const hasHistory = (title: string) => titles.indexOf(title) % 2 === 1;
  await editDatabase(page, (database) => {
    for (const title of titles) {
      const { id } = database
        .prepare('SELECT id FROM conversations WHERE title = ?')
        .get(title) as { id: string };
      // The short ones need a history, too, or timeToOlder would not end: 160 messages cover the
      // two pages it waits for.
      giveHistory(database, id, hasHistory(title) ? MOVED : PAGE * 4);
    }
  });
  await rows().first().waitFor();
  await pause(5_000);
  await phone.slowDown();
  await page.mouse.move(180, 300);
  const opened: Record<'long' | 'short', number[]> = { long: [], short: [] };
  const back: Record<'long' | 'short', number[]> = { long: [], short: [] };
  // The first time only opens them, so that they have been open before.
  for (const [place, title] of Array<string[]>(5)
    .fill(titles)
    .flat()
    .entries()) {
    const ms = await openChat(await scrollTo(title));
    const paged = await timeToOlder();
    if (place >= titles.length) {
      const kind = hasHistory(title) ? 'long' : 'short';
      opened[kind].push(ms);
      back[kind].push(paged);
    }
    await goBack();
  }
  within(
    'opens / a short one',
    middleOf(opened.long) / middleOf(opened.short),
    1.2,
  );
  within(
    'older page / the same',
    middleOf(back.long) / middleOf(back.short),
    1.2,
  );
});

test('a group of 200 is as quick as a chat of two', async () => {
  // The server knows nothing of these groups, and would say so.
  await phone.devtools.send('Network.enable');
  // Stays in force for the page after this test, which is the last one here. A test that needs the
  // server has to stand before it.
  await phone.devtools.send('Network.setBlockedURLs', {
    urls: ['*/rest/v1/*'],
  });
  // Person 28 to 43, every second one a group, which makes eight of each. Each is opened only
  // once.
  const first = CHATS_OF_EACH * KINDS.length + 2 * CHATS_IN_VIEW;
  const titles = Array.from(
    { length: 2 * CHATS_OF_EACH },
    (_, place) => `Person ${first + place}`,
  );
  const isGroup = (title: string) => titles.indexOf(title) % 2 === 1;
  await editDatabase(page, (database) =>
    gatherGroups(database, titles.filter(isGroup), 200),
  );
  await rows().first().waitFor();
  await pause(5_000);
  await phone.slowDown();
  await page.mouse.move(180, 300);
  const groups: number[] = [];
  const others: number[] = [];
  for (const title of titles) {
    // Going back before each chat instead of after it leaves the last one open. That is Person 43,
    // a group, and the typing below is measured in it.
    if (groups.length + others.length > 0) await goBack();
    const ms = await openChat(await scrollTo(title));
    (isGroup(title) ? groups : others).push(ms);
  }
  await page.getByLabel('Write a message...').click();
  const plain = await keyPress('Are you there');
  const mention = await keyPress(' @person_1');
  within('group / chat of two', middleOf(groups) / middleOf(others), 1.2);
  within('key press in a group', plain, 16, 'ms');
  within('key press after "@"', mention, 16, 'ms');
});

/** Until the letter stands in the field that has the focus. */
async function keyPress(text: string): Promise<number> {
  // Typing goes to whatever has the focus, so the caller has to click the field first. What an
  // earlier call typed stays in it: the second text is added to the first.
  await page.evaluate(() => measures.start());
  await page.keyboard.type(text, { delay: 150 });
  return middleOf((await page.evaluate(() => measures.stop())).keyMs);
}

/** The time until it was heard, and how many rows were drawn anew. */
type Played = { ms: number; rows: number };

/** The newest voice message of an open chat. */
async function playVoice(): Promise<Played> {
  const button = page.getByLabel('Play voice message').first();
  const box = await button.boundingBox();
  if (!box) throw new Error('No voice message is in view');
  // Before the tap, so that the rows drawn by starting the sound are counted as well.
  await page.evaluate(() => measures.start());
  await tap({ x: box.x + box.width / 2, y: box.y + box.height / 2 });
  const ms = await page.evaluate(() => measures.heard());
  // Lets it play for a second, so that rows drawn by its progress are counted, too. The time until
  // it was heard is already taken.
  await pause(1_000);
  const { redrawn } = await page.evaluate(() => measures.stop());
  // Counts drawings, not different rows: one row drawn five times gives 5.
  return { ms, rows: redrawn.length };
}
