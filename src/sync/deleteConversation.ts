import { deleteConversationLocally } from '../database/dao/conversationsDao';
import { readMembership } from '../database/dao/membershipDao';
import { clearStoredMessages } from '../database/dao/messageRemovalDao';
import { answerOf } from '../services/serverAnswer';
import { supabase } from '../services/supabase';
import { chatsChanged } from '../services/chatChanges';
import { forgetCachedChat } from './openChatCache';
import { noteDepartures } from './ownMembership';

/** From this phone only; a newer message brings the chat back. */
export async function deleteChatLocally(conversationId: string): Promise<void> {
  forgetCachedChat(conversationId);
  await deleteConversationLocally(conversationId);
  chatsChanged([conversationId]);
}

/** Leaves an empty chat in the list. */
export async function clearConversationMessages(
  conversationId: string,
): Promise<void> {
  forgetCachedChat(conversationId);
  await clearStoredMessages(conversationId);
  chatsChanged([conversationId]);
}

async function leave(
  conversationId: string,
): Promise<'left' | 'deleted' | 'was out'> {
  const isOut = async () => (await readMembership(conversationId)) !== 'in';
  if (await isOut()) return 'was out';
  const answer = await supabase.rpc('leave_conversation', {
    target_conversation: conversationId,
  });
  if (!answer.error) return answer.data === 'deleted' ? 'deleted' : 'left';
  // Somebody may have removed the user just now.
  await noteDepartures([conversationId]).catch(() => undefined);
  if (await isOut()) return 'was out';
  return answerOf(answer);
}

/**
 * "deleted" when the group went with its last member, "was out" when the user had
 * left or was removed before.
 */
export async function exitAndDeleteGroup(
  conversationId: string,
): Promise<'left' | 'deleted' | 'was out'> {
  const result = await leave(conversationId);
  await deleteChatLocally(conversationId);
  return result;
}
