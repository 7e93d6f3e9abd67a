import { lockedState } from '../../../crypto/placeholders';
import type { StoredMessage } from '../../../database/dao/messageRows';
import {
  readMessagesWithContent,
  readNewestTexts,
} from '../../../database/dao/messageSearchDao';
import type { Message } from '../../../database/records';
import { messageSummary } from '../../../messages/messageSummary';
import { serverNow } from '../../../services/serverClock';
import { openMessages } from '../../../sync/openedMessages';
import { readWritersOf } from '../../../sync/writers';
import { oneAhead } from '../../../utils/oneAhead';
import { searchKey } from '../../../utils/searchKey';
import { readableText } from '../text/quoteOf';

const OPENED_AT_ONCE = 200;
/** Most words are found often, and then nothing else is read … */
const READ_FIRST = 200;
/** … and for others the next texts are read while these are opened. */
const READ_THEN = [600, 800, 800, 800, 800];

const now = () => serverNow().toISOString();

/** People search for what they have read, or for what they typed. `needle`: a `searchKey`. */
export const says = (message: Message, needle: string) =>
  !lockedState(message) &&
  [readableText, messageSummary].some((textOf) =>
    searchKey(textOf(message) ?? '').includes(needle),
  );

/**
 * Sealed texts can only be searched one by one, so it looks at the newest and
 * stops when it has found enough.
 */
async function search<Item>(
  items: Item[],
  messageOf: (item: Item) => StoredMessage,
  { needle, limit }: { needle: string; limit: number },
): Promise<{ item: Item; message: Message }[]> {
  const hits: { item: Item; message: Message }[] = [];
  for (
    let start = 0;
    start < items.length && hits.length < limit;
    start += OPENED_AT_ONCE
  ) {
    const batch = items.slice(start, start + OPENED_AT_ONCE);
    const opened = await openMessages(batch.map(messageOf));
    batch.forEach((item, index) => {
      const message = opened[index];
      if (message && says(message, needle)) hits.push({ item, message });
    });
  }
  return hits.slice(0, limit);
}

export async function searchConversationMessages(
  conversationId: string,
  query: string,
  { scanLimit = 1_000, resultLimit = 100 } = {},
): Promise<Message[]> {
  const needle = searchKey(query.trim());
  if (needle === '') return [];
  const messages = await readMessagesWithContent(conversationId, {
    limit: scanLimit,
    now: now(),
  });
  const hits = await search(messages, (message) => message, {
    needle,
    limit: resultLimit,
  });
  const found = hits.map(({ message }) => message);
  await readWritersOf(found);
  return found;
}

/** All that are searched, the newest first. */
async function* newestTexts(excludeConversationIds: string[]) {
  let before: StoredMessage | undefined;
  async function readNext(limit: number) {
    const texts = await readNewestTexts({
      limit,
      before,
      excludeConversationIds,
      now: now(),
    });
    before = texts.at(-1)?.message ?? before;
    return texts;
  }
  yield await readNext(READ_FIRST);
  yield* oneAhead(READ_THEN, readNext);
}

export type MessageHit = { message: Message; conversationTitle: string };

/**
 * Gives all that it has found after each step, so that the first can be seen while
 * it goes on. `excludeConversationIds`: locked chats, which aren't even opened.
 */
export async function* searchAllMessages(
  query: string,
  {
    resultLimit = 60,
    excludeConversationIds = [],
  }: { resultLimit?: number; excludeConversationIds?: string[] } = {},
): AsyncGenerator<MessageHit[]> {
  const needle = searchKey(query.trim());
  if (needle === '') return;
  let found: MessageHit[] = [];
  for await (const texts of newestTexts(excludeConversationIds)) {
    const hits = await search(texts, ({ message }) => message, {
      needle,
      limit: resultLimit - found.length,
    });
    found = found.concat(
      hits.map(({ item, message }) => ({ ...item, message })),
    );
    yield found;
    if (found.length === resultLimit || texts.length === 0) return;
  }
}
