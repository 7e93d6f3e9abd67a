import {
  deleteWordsOf,
  type WriterInChat,
} from '../database/dao/messageChangesDao';
import { remoteMember } from '../services/backendRows';
import { chatsChanged } from '../services/chatChanges';
import { RealtimeManager } from '../services/RealtimeManager';
import { inBursts } from './inBursts';

const forgetWords = inBursts<WriterInChat>(
  async (writers) => chatsChanged(await deleteWordsOf(writers)),
  (error) =>
    console.warn('[sync] Could not delete the words of an account:', error),
);

/**
 * The words of an account that ends go from this phone as they go from the server.
 * It doesn't have to ask: a large group would do so all at once.
 */
export const followEndedAccounts = () =>
  RealtimeManager.subscribeToInboxEvent('membership_change', (payload) => {
    const member = payload.ended === true && remoteMember.read(payload.row);
    if (member)
      forgetWords({
        conversationId: member.conversation_id,
        userId: member.user_id,
      });
  });
