import { keyValueStore } from '../../../platform/keyValueStore';
import { scopedKey } from '../../../services/accountSlots';
import { signedInUserId } from '../../../services/signedInUser';

const KEY = scopedKey('ovu_status_words');

type Note = { userId: string; text: string };

/** What was typed for a status and never shared: the next composer begins with it. */
export const typedWords = {
  read(): string {
    const noted = keyValueStore.getItem(KEY);
    if (noted === null) return '';
    const { userId, text } = JSON.parse(noted) as Note;
    const reader = signedInUserId();
    if (reader === userId) return text;
    // Whoever was signed out of this slot has nothing else here either.
    if (reader !== null) keyValueStore.removeItem(KEY);
    return '';
  },
  keep(text: string): void {
    const userId = signedInUserId();
    if (userId === null || text === typedWords.read()) return;
    try {
      if (text === '') keyValueStore.removeItem(KEY);
      else keyValueStore.setItem(KEY, JSON.stringify({ userId, text }));
    } catch (error) {
      console.warn('[Updates] Could not keep what was typed:', error);
    }
  },
  /** They were shared, though nobody was there to hear of it. */
  forget(shared: string): void {
    if (typedWords.read().trim() === shared) typedWords.keep('');
  },
};
