import { raiseEncryptionState } from '../database/dao/conversationsDao';
import { supabase } from '../services/supabase';
import { establishNextEpoch } from './chatKeyCopies';

/** From here on the chat takes sealed texts only. There is no way back. */
export async function activateEncryption(
  conversationId: string,
): Promise<void> {
  const epoch = await establishNextEpoch(conversationId, 1);
  const { data, error } = await supabase
    .from('conversations')
    .update({ encryption_version: 1, current_epoch: epoch })
    .eq('id', conversationId)
    .select('id');
  if (error || data.length === 0)
    throw new Error('Failed to update conversation encryption status.', {
      cause: error,
    });
  await raiseEncryptionState(conversationId, { version: 1, epoch });
}
