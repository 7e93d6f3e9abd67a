import { readMembership } from '../../../database/dao/membershipDao';
import { readTaskChats } from '../../../database/dao/taskChatsDao';
import { inviteText } from '../../../messages/watchInvite';
import { processQueueOnce } from '../../../sync/messageQueue';
import { insertOutgoingMessage } from '../../../sync/outgoingMessages';

async function mayWrite(chat: string, userId: string): Promise<boolean> {
  const known = (await readTaskChats([chat], userId)).get(chat);
  return known ? known.mayWrite : (await readMembership(chat)) === 'in';
}

/** Tells the chat what is watched; nobody who may not write there does. */
export async function inviteToWatch(
  conversationId: string,
  senderId: string,
  videoId: string,
): Promise<void> {
  // An old invitation is still good for watching alone.
  if (senderId === '' || !(await mayWrite(conversationId, senderId))) return;
  const content = inviteText(videoId);
  await insertOutgoingMessage({ conversationId, senderId, content });
  await processQueueOnce();
}
