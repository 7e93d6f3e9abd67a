import { maybeEncryptNewConversation } from '../crypto/encryptByDefault';
import { hasSentTexts } from '../database/dao/chatEncryptionDao';
import {
  type EncryptionState,
  raiseEncryptionState,
  readEncryptionState,
  undeleteConversation,
  upsertLocalConversation,
} from '../database/dao/conversationsDao';
import { remoteConversation } from '../services/backendRows';
import { chatsChanged } from '../services/chatChanges';
import { requireStill, requireUserId } from '../services/signedInUser';
import { supabase } from '../services/supabase';

/**
 * Fetches a chat that this phone doesn't hold and keeps it, also when it was
 * deleted here before. False when the account isn't in it.
 */
export async function fetchConversation(
  conversationId: string,
): Promise<boolean> {
  const userId = requireUserId();
  const { data, error } = await supabase
    .from('conversations')
    .select('*')
    .eq('id', conversationId)
    .maybeSingle();
  if (error) throw new Error(error.message, { cause: error });
  requireStill(userId);
  const row = remoteConversation.read(data);
  if (!row) return false;
  await undeleteConversation(conversationId);
  await upsertLocalConversation(row);
  return true;
}

/** The server's view of a chat that this phone holds, if there is a connection. */
export async function refreshConversation(
  conversationId: string,
): Promise<void> {
  const userId = requireUserId();
  const { data } = await supabase
    .from('conversations')
    .select('*')
    .eq('id', conversationId)
    .maybeSingle();
  const row = remoteConversation.read(data);
  requireStill(userId);
  if (row) chatsChanged(await upsertLocalConversation(row));
}

/** Null when the account isn't in the chat. */
async function learnEncryptionState(
  conversationId: string,
): Promise<EncryptionState | null> {
  const known = await readEncryptionState(conversationId);
  if (known) return known;
  const found = await fetchConversation(conversationId);
  return found ? readEncryptionState(conversationId) : null;
}

/**
 * For a text that is about to leave: null when the account isn't in the chat.
 * The first one waits until it is settled whether the chat is encrypted.
 */
export async function settleEncryptionState(
  conversationId: string,
): Promise<EncryptionState | null> {
  const state = await learnEncryptionState(conversationId);
  if (state?.version !== 0 || (await hasSentTexts(conversationId)))
    return state;
  if (!(await maybeEncryptNewConversation(conversationId)))
    throw new Error('Nobody knows yet whether this chat is encrypted.');
  return readEncryptionState(conversationId);
}

/**
 * For a file that is about to leave: the chat may have been encrypted elsewhere
 * since its message went.
 */
export async function encryptionStateNow(
  conversationId: string,
): Promise<EncryptionState | null> {
  const state = await settleEncryptionState(conversationId);
  if (state?.version !== 0) return state;
  await refreshConversationEncryption(conversationId);
  return readEncryptionState(conversationId);
}

/** The server refused a readable text: the chat was encrypted meanwhile. */
export async function refreshConversationEncryption(
  conversationId: string,
): Promise<void> {
  const { data, error } = await supabase
    .from('conversations')
    .select('encryption_version, current_epoch')
    .eq('id', conversationId)
    .maybeSingle();
  if (error) throw new Error(error.message, { cause: error });
  if (data)
    await raiseEncryptionState(conversationId, {
      version: data.encryption_version,
      epoch: data.current_epoch,
    });
}
