import { statusReplyContent } from '../../../messages/statusReply';
import { requireUserId } from '../../../services/signedInUser';
import { openDirectConversation } from '../../../sync/conversationStore';
import { processQueueOnce } from '../../../sync/messageQueue';
import { insertOutgoingMessage } from '../../../sync/outgoingMessages';
import type { Status } from '../status';

/** Into the chat with its author. Fails when the phone couldn't keep it. */
export async function sendStoryReply(
  status: Status,
  reply: string,
): Promise<void> {
  const senderId = requireUserId();
  const conversationId = await openDirectConversation(status.authorId, {
    displayName: status.authorName,
    avatarUrl: null,
  });
  await insertOutgoingMessage({
    conversationId,
    senderId,
    content: statusReplyContent(status, reply),
  });
  void processQueueOnce();
}
