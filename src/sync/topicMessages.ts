import { lockedState } from '../crypto/placeholders';
import type { StoredMessage } from '../database/dao/messageRows';
import {
  SEALED,
  readChangedTexts,
  readUnsortedTexts,
  type SortedText,
  storeChangedTopics,
  storeTopics,
} from '../database/dao/messageTopicsDao';
import { inSlices } from '../utils/inSlices';
import { openMessage } from './openedMessages';
import { parseTopicTag, topicKey } from './topics';

export const AT_ONCE = 250;

async function topicsOf(texts: StoredMessage[]): Promise<SortedText[]> {
  const sorted: SortedText[] = [];
  for await (const message of inSlices(texts)) {
    const opened = await openMessage(message);
    const tag = parseTopicTag(opened.content);
    const topic = tag && topicKey(tag.topic);
    sorted.push({ message, topic: lockedState(opened) ? SEALED : topic });
  }
  return sorted;
}

/**
 * Looks through the next older texts of a chat for their topics, each once. Tells
 * which ones it found.
 */
export async function sortOlderTexts(
  conversationId: string,
): Promise<{ found: Set<string | null>; isLast: boolean }> {
  const texts = await readUnsortedTexts(conversationId, AT_ONCE);
  const isLast = texts.length < AT_ONCE;
  const topics = await topicsOf(texts);
  await storeTopics(conversationId, topics, isLast);
  return { found: new Set(topics.map(({ topic }) => topic)), isLast };
}

/** What came since, what was edited, and what a new key opens. */
export async function sortChangedTexts(conversationId: string): Promise<void> {
  let texts: StoredMessage[];
  do {
    texts = await readChangedTexts(conversationId, AT_ONCE);
    if (texts.length > 0)
      await storeChangedTopics(conversationId, await topicsOf(texts));
  } while (texts.length === AT_ONCE);
}
