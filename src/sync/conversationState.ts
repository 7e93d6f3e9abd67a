import { maybeEncryptNewConversation } from '../crypto/encryptByDefault';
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
import { noteDepartures } from './ownMembership';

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

/** Where this phone doesn't hold a chat, the account may well be out of it. */
async function fetchOrDepart(conversationId: string): Promise<void> {
  if (await fetchConversation(conversationId)) chatsChanged([conversationId]);
  else await noteDepartures([conversationId]);
}

/**
 * For a chat that is being opened, whatever led there. One that was deleted here
 * comes back.
 */
export const meetConversation = async (conversationId: string) =>
  (await readEncryptionState(conversationId))
    ? refreshConversation(conversationId)
    : fetchOrDepart(conversationId);

async function requireEncryptionState(
  conversationId: string,
): Promise<EncryptionState> {
  const state = await readEncryptionState(conversationId);
  if (!state) throw new Error('Nobody knows whether this chat is encrypted.');
  return state;
}

/**
 * For a text that is about to leave. Fails, so that it waits, until the chat is
 * encrypted or the user has chosen otherwise. Whoever is out of the chat is told
 * so by the next try.
 */
export async function settleEncryptionState(
  conversationId: string,
): Promise<EncryptionState> {
  if (!(await readEncryptionState(conversationId)))
    await fetchOrDepart(conversationId);
  const state = await requireEncryptionState(conversationId);
  if (state.version > 0) return state;
  if (!(await maybeEncryptNewConversation(conversationId)))
    throw new Error('This chat could not be encrypted yet.');
  return requireEncryptionState(conversationId);
}

/**
 * For a file that is about to leave: the chat may have been encrypted elsewhere
 * since its message went.
 */
export async function encryptionStateNow(
  conversationId: string,
): Promise<EncryptionState> {
  const state = await settleEncryptionState(conversationId);
  if (state.version > 0) return state;
  await refreshConversationEncryption(conversationId);
  return requireEncryptionState(conversationId);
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
