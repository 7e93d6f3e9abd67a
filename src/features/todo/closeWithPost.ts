import { readTaskChats } from '../../database/dao/taskChatsDao';
import type { OutgoingFile } from '../../database/dao/uploadQueueDao';
import type { Todo } from '../../database/records';
import { t } from '../../i18n';
import { keepFile } from '../../media/keepFile';
import { documentFile } from '../../media/outgoingFile';
import type { PickedDocument } from '../../media/pickDocument';
import { digest } from '../../platform/digest';
import { requireUserId } from '../../services/signedInUser';
import { processQueueOnce } from '../../sync/messageQueue';
import { getMessagesByIds } from '../../sync/messageStore';
import {
  insertOutgoingMediaMessage,
  insertOutgoingMessage,
} from '../../sync/outgoingMessages';
import { parseTopicTag, withTopicTag } from '../../sync/topics';
import { setTodoDone } from './todoService';

/** Its end is told in its chat. */
export type ChatTodo = Todo & { conversationId: string };

/**
 * Null where nobody is to be told: the person is no longer in the chat, or may not
 * write there. Asked anew each time, since chats change while the tab is open.
 */
export async function asChatTodo(todo: Todo): Promise<ChatTodo | null> {
  const { conversationId } = todo;
  if (conversationId === null) return null;
  const chats = await readTaskChats([conversationId], requireUserId());
  return chats.get(conversationId)?.mayWrite
    ? { ...todo, conversationId }
    : null;
}

/** That of the message from which the task was made, else its own. */
async function topicOf({ messageId, title }: Todo): Promise<string | null> {
  const messages = await getMessagesByIds([messageId ?? '']).catch(
    () => new Map<string, never>(),
  );
  const tag = parseTopicTag(messages.get(messageId ?? '')?.content);
  return (tag ?? parseTopicTag(title))?.topic ?? null;
}

function postOf({ title }: Todo, comment: string): string {
  const words = parseTopicTag(title)?.body || title;
  const line = `✅ ${t('todo', 'closedAnnounce')}: ${words}`;
  return [line, comment.trim()].filter(Boolean).join('\n');
}

/**
 * Returns what ticks a task off and says so in its chat, with a comment and files.
 * However often that is tried, nothing is posted twice. It tells the topic.
 */
export function closingOf(todo: ChatTodo) {
  const postId = digest.randomUUID();
  const kept = new Map<PickedDocument, { id: string; file: OutgoingFile }>();

  async function keep(document: PickedDocument) {
    const known = kept.get(document);
    if (known) return known;
    const id = digest.randomUUID();
    const file = await keepFile(id, documentFile(document));
    kept.set(document, { id, file });
    return { id, file };
  }

  return async (
    comment: string,
    documents: PickedDocument[],
  ): Promise<string | null> => {
    const senderId = requireUserId();
    const topic = await topicOf(todo);
    // First, what may well fail.
    const files = [];
    for (const document of documents) files.push(await keep(document));
    await setTodoDone(todo.id, true);
    const target = { conversationId: todo.conversationId, senderId };
    await insertOutgoingMessage({
      ...target,
      clientMessageId: postId,
      content: withTopicTag(topic, postOf(todo, comment)),
    });
    for (const { id, file } of files)
      await insertOutgoingMediaMessage(
        {
          ...target,
          clientMessageId: id,
          messageType: 'document',
          content: withTopicTag(topic, ''),
        },
        file,
      );
    void processQueueOnce();
    return topic;
  };
}
