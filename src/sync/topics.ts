import {
  deleteTopic,
  storeTopicArchived,
  storeTopicUses,
  type TopicUse,
} from '../database/dao/topicsDao';
import type { Message } from '../database/records';

export const MAX_TOPIC_LENGTH = 32;

/** "#", the name, and white space or the end behind it. */
const TAG = new RegExp(`^#([^\\s#]{1,${MAX_TOPIC_LENGTH}})(?:\\s+|$)`, 'u');

/** The topic at the beginning of a text, and the text without it. */
export function parseTopicTag(
  text: string | null | undefined,
): { topic: string; body: string } | null {
  const match = TAG.exec(text ?? '');
  if (!text || !match?.[1]) return null;
  return { topic: match[1], body: text.slice(match[0].length) };
}

export function withTopicTag(
  topic: string | null | undefined,
  text: string,
): string {
  return topic ? `#${topic} ${text.trim()}`.trim() : text;
}

/** Two names with the same key are one topic. */
export const topicKey = (name: string) => name.toLocaleLowerCase();

export function messageHasTopic(
  text: string | null | undefined,
  topic: string,
): boolean {
  const tag = parseTopicTag(text);
  return tag !== null && topicKey(tag.topic) === topicKey(topic);
}

/** What was typed as a name, in the form that a tag can carry. */
export function normalizeTopicName(typed: string): string | null {
  const name = typed
    .replace(/^#+/, '')
    .trim()
    .replace(/\s+/g, '-')
    .replace(/#/g, '')
    .slice(0, MAX_TOPIC_LENGTH)
    // Half of a character that stood across the end.
    .replace(/[\uD800-\uDBFF]$/, '');
  return name || null;
}

/** Returns the name as it is used in tags. */
export async function addConversationTopic(
  conversationId: string,
  typed: string,
): Promise<string | null> {
  const name = normalizeTopicName(typed);
  if (name)
    await storeTopicUses(conversationId, [
      { name, key: topicKey(name), usedAt: new Date().toISOString() },
    ]);
  return name;
}

export const setConversationTopicArchived = (
  conversationId: string,
  name: string,
  archived: boolean,
) =>
  storeTopicArchived(
    conversationId,
    topicKey(name),
    archived ? new Date().toISOString() : null,
  );

export const removeConversationTopic = (conversationId: string, name: string) =>
  deleteTopic(conversationId, topicKey(name));

/**
 * Topics travel in the texts alone, so each phone learns them from what it
 * shows. True when one is new or was used later than known.
 */
export function rememberTopicsFromMessages(
  conversationId: string,
  messages: Pick<Message, 'content' | 'deletedAt' | 'createdAt'>[],
): Promise<boolean> {
  const uses = new Map<string, TopicUse>();
  for (const { content, deletedAt, createdAt } of messages) {
    const tag = deletedAt ? null : parseTopicTag(content);
    if (!tag) continue;
    const key = topicKey(tag.topic);
    const latest = uses.get(key);
    if (!latest || createdAt > latest.usedAt)
      uses.set(key, { name: tag.topic, key, usedAt: createdAt });
  }
  return storeTopicUses(conversationId, [...uses.values()]);
}
