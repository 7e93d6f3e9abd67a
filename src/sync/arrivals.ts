import { remoteMessage, type RemoteMessage } from '../services/backendRows';
import { signedInUserId } from '../services/signedInUser';
import { currentUserId, supabase } from '../services/supabase';
import {
  fetchUnknownConversations,
  restoreConversationsWithNewMessages,
} from './conversationSync';
import { meetPeople } from './people';
import { processReceiptQueueOnce } from './receiptQueue';

/**
 * For messages that came on their own and are stored: brings their chats and the
 * people who wrote them, and tells the senders.
 */
export async function welcomeMessages(rows: RemoteMessage[]): Promise<void> {
  const ownUserId = signedInUserId();
  const writers = rows.map((row) => row.sender_id);
  const meeting = meetPeople(writers.filter((id) => id !== ownUserId)).catch(
    (error: unknown) =>
      console.warn('[sync] Could not store who wrote:', error),
  );
  await restoreConversationsWithNewMessages();
  await fetchUnknownConversations(rows.map((row) => row.conversation_id));
  await processReceiptQueueOnce();
  await meeting;
}

/** Null where the server has no such message for this account. */
export async function fetchMessage(
  messageId: string,
): Promise<RemoteMessage | null> {
  const { data, error } = await supabase
    .from('messages')
    .select('*')
    .eq('id', messageId)
    .maybeSingle();
  if (error) throw new Error(error.message, { cause: error });
  const row = remoteMessage.read(data);
  // While a sign-in can't be renewed, the server shows nothing to anybody.
  if (data ? !row : (await currentUserId()) === null)
    throw new Error('The message could not be read');
  return row;
}
