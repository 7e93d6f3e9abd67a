import { getNewestTexts } from '../../../sync/messageStore';
import { splitLinks } from '../../../messages/links';

const TEXTS = 1_000;

export type ConversationLink = {
  url: string;
  messageId: string;
  senderId: string;
  createdAt: string;
};

/** The web addresses of a chat, from the newest message on. */
export async function getConversationLinks(
  conversationId: string,
): Promise<ConversationLink[]> {
  const texts = await getNewestTexts(conversationId, TEXTS);
  return texts.flatMap(({ id, senderId, createdAt, content }) =>
    splitLinks(content ?? '').flatMap(({ url }) =>
      url && /^https?:/i.test(url)
        ? { url, messageId: id, senderId, createdAt }
        : [],
    ),
  );
}
