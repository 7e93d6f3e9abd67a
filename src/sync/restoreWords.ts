import { saveConversationDraft } from '../database/dao/draftsDao';
import { keepFileAfterAll } from '../media/keepFile';
import { requireStill } from '../services/signedInUser';
import { storeWritten } from './outgoingMessages';
import { holdWords, takeUpWords, type UnstoredWords } from './unstoredWords';

async function keep(words: UnstoredWords, userId: string): Promise<void> {
  const stored = holdWords(words);
  if ('message' in words) {
    const { draft, ...message } = words.message;
    const file =
      words.file &&
      (await keepFileAfterAll(message.clientMessageId, words.file));
    requireStill(userId);
    // The page's last moment may have been enough.
    await storeWritten(message, { draft, file });
  } else await saveConversationDraft(words.conversationId, words.draft);
  stored();
}

/**
 * Stores what the application, when it ended, had no time for. What fails is
 * tried again at the next start, and holds nothing else back.
 */
export async function restoreWords(userId: string): Promise<void> {
  const report = (error: unknown) =>
    console.warn('[Messages] Could not store what was written last:', error);
  try {
    for (const words of takeUpWords(userId)) {
      requireStill(userId);
      await keep(words, userId).catch(report);
    }
  } catch (error) {
    report(error);
  }
}
