import { keyValueStore } from '../../../platform/keyValueStore';
import { scopedKey } from '../../../services/accountSlots';

const KEY = scopedKey('ovu_status_words');

/** What was typed for a status and never shared: the next composer begins with it. */
export const typedWords = {
  read: (): string => keyValueStore.getItem(KEY) ?? '',
  keep(text: string): void {
    if (text === typedWords.read()) return;
    try {
      if (text === '') keyValueStore.removeItem(KEY);
      else keyValueStore.setItem(KEY, text);
    } catch (error) {
      console.warn('[Updates] Could not keep what was typed:', error);
    }
  },
};
