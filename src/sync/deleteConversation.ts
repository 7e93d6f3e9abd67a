import { deleteConversationLocally } from '../database/dao/conversationsDao';
import { clearStoredMessages } from '../database/dao/messageRemovalDao';
import { supabase } from '../services/supabase';
import { chatsChanged } from '../services/chatChanges';
import { forgetCachedChat } from './openChatCache';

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

/** "deleted" when the group went with its last member. */
export async function exitAndDeleteGroup(
  conversationId: string,
): Promise<'left' | 'deleted'> {
  const { data, error } = await supabase.rpc('leave_conversation', {
    target_conversation: conversationId,
  });
  if (error) throw new Error(error.message, { cause: error });
  await deleteChatLocally(conversationId);
  return data === 'deleted' ? 'deleted' : 'left';
}
