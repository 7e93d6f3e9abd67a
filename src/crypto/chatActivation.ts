import { raiseEncryptionState } from '../database/dao/conversationsDao';
import { supabase } from '../services/supabase';
import { EpochTakenError, establishNewEpoch } from './chatKeyCopies';

/** Beginnings that others may have made, and not finished. */
const EPOCH_TRIES = 5;

async function establishFirstEpoch(conversationId: string): Promise<number> {
  for (let epoch = 1; ; epoch += 1) {
    try {
      await establishNewEpoch({ conversationId, epoch });
      return epoch;
    } catch (error) {
      if (!(error instanceof EpochTakenError) || epoch === EPOCH_TRIES)
        throw error;
    }
  }
}

/** From here on the chat takes sealed texts only. There is no way back. */
export async function activateEncryption(
  conversationId: string,
): Promise<void> {
  const epoch = await establishFirstEpoch(conversationId);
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
