import { MessageCryptoService } from '../../../crypto/MessageCryptoService';
import {
  markMessageDeletedForEveryone,
  markMessageEdited,
} from '../../../database/dao/messageChangesDao';
import {
  deleteMessageLocally,
  deleteWaitingMessage,
} from '../../../database/dao/messageRemovalDao';
import { readMessageByClientId } from '../../../database/dao/messagesDao';
import type { Message } from '../../../database/records';
import { locationFromMessage } from '../../../media/locationService';
import { inReadersWords } from '../../../services/serverWords';
import { supabase } from '../../../services/supabase';
import { chatsChanged } from '../../../services/chatChanges';
import { isWaiting } from '../../../sync/messageOrder';
import { deletion, processQueueOnce } from '../../../sync/messageQueue';
import { giveUp } from '../../../sync/unstoredWords';
import { stopLiveLocation } from '../../productivity/liveLocation';

/** As it is by now: sending it gives a message another id. */
const current = ({ conversationId, clientMessageId }: Message) =>
  readMessageByClientId(conversationId, clientMessageId);

/** For what is to go, even if its file is still being copied and it isn't there yet. */
function findToDelete(message: Message) {
  if (isWaiting(message)) giveUp(message.clientMessageId);
  return current(message);
}

/** Nobody is followed by a live place that the chat doesn't show. */
function endSharing({ conversationId, messageType, content }: Message): void {
  const place =
    messageType === 'location' ? locationFromMessage(content) : null;
  if (place?.live && place.expiresAt !== null)
    void stopLiveLocation({ conversationId, expiresAt: place.expiresAt });
}

/** The others keep theirs. One that hasn't left never goes out. */
export async function deleteForMe(message: Message): Promise<void> {
  const stored = await findToDelete(message);
  if (stored && isWaiting(stored)) endSharing(message);
  if (stored) await deleteMessageLocally(stored.id);
  chatsChanged([message.conversationId]);
}

/** Fails unless the server has done it. */
export async function deleteForEveryone(message: Message): Promise<void> {
  endSharing(message);
  let stored = await findToDelete(message);
  if (stored && isWaiting(stored)) {
    await deleteWaitingMessage(stored.id);
    // Takes it back where it has arrived without an answer.
    void processQueueOnce();
    // Still here when it was sent at this very moment.
    stored = await current(message);
  }
  if (stored) {
    const { data, error } = await supabase
      .from('messages')
      .update(deletion())
      .eq('id', stored.id)
      .select('id');
    // Row security hides rows instead of refusing: no row back, nothing done.
    if (error || data.length === 0)
      throw new Error('The server did not delete the message', {
        cause: error,
      });
    await markMessageDeletedForEveryone(stored.id);
  }
  chatsChanged([message.conversationId]);
}

/** How the server refuses what its rules don't allow, in words for people. */
const REFUSALS = ['42501', 'P0001'];

/** The message stays as it was. Says why, to the person. */
export class EditRefused extends Error {}

/** Gives an own message another text, sealed as the first one was. */
export async function editMessage(
  message: Message,
  text: string,
): Promise<void> {
  // What is shown may be older: from before it was sealed and sent.
  const stored = await current(message);
  if (!stored || isWaiting(stored)) throw new Error('Not sent yet');
  const { id, conversationId, keyEpoch, senderId } = stored;
  const isSealed = stored.encryptionVersion > 0;
  const content = isSealed
    ? await MessageCryptoService.encrypt(conversationId, keyEpoch, text, stored)
    : text;
  const { data, error, status } = await supabase
    .from('messages')
    .update({
      content: isSealed ? null : content,
      ciphertext: isSealed ? content : null,
      edited_at: new Date().toISOString(),
    })
    .eq('id', id)
    .eq('sender_id', senderId)
    .select('edited_at')
    .single<{ edited_at: string }>();
  if (error) {
    const isRefused = REFUSALS.includes(error.code) && status !== 401;
    const Failure = isRefused ? EditRefused : Error;
    throw new Failure(inReadersWords(error.message), { cause: error });
  }
  await markMessageEdited(id, content, data.edited_at);
  chatsChanged([conversationId]);
}
