import { saveConversationDraft } from '../database/dao/draftsDao';
import { noteAsPicked } from '../media/mediaFolder';
import {
  insertOutgoingMediaMessage,
  insertOutgoingMessage,
} from './outgoingMessages';
import { holdWords, takeUpWords, type UnstoredWords } from './unstoredWords';

async function keep(words: UnstoredWords): Promise<void> {
  if ('message' in words) {
    const { message, file } = words;
    if (file) noteAsPicked(file.localUri);
    // Once, even if it was stored in the page's last moment.
    await (file
      ? insertOutgoingMediaMessage(message, file)
      : insertOutgoingMessage(message));
    return;
  }
  const stored = holdWords(words);
  await saveConversationDraft(words.conversationId, words.draft);
  stored();
}

/**
 * Stores what the application, when it ended, had no time for. What fails is
 * tried again at the next start.
 */
export async function restoreWords(userId: string): Promise<void> {
  try {
    for (const words of takeUpWords(userId)) await keep(words);
  } catch (error) {
    console.warn('[Messages] Could not store what was written last:', error);
  }
}
