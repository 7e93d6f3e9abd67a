import { secureStore } from '../../../platform/secureStore';
import { isHiddenEmoji } from './hiddenEmoji';

/** Belongs to the phone, whichever account is in use. */
const KEY = 'ovu_recent_emoji';
const MOST = 32;

let recent: readonly string[] = [];
let loading: Promise<void> | undefined;

/** The last picked emoji, newest first; ours in their sent form. */
export const recentEmoji = (): readonly string[] => recent;

/** Reads the stored list once. What can't be read is no reason to fail. */
export function loadRecentEmoji(): Promise<void> {
  loading ??= secureStore
    .getItemAsync(KEY)
    .then((stored) => {
      const list: unknown = JSON.parse(stored ?? '[]');
      if (!Array.isArray(list)) return;
      const texts = list.filter((entry) => typeof entry === 'string');
      const earlier = texts.filter((emoji) => !isHiddenEmoji(emoji));
      // One may have been picked while the list was on its way.
      recent = [...new Set([...recent, ...earlier])].slice(0, MOST);
    })
    .catch(() => undefined);
  return loading;
}

export function rememberEmoji(emoji: string): void {
  recent = [emoji, ...recent.filter((other) => other !== emoji)].slice(0, MOST);
  void loadRecentEmoji()
    .then(() => secureStore.setItemAsync(KEY, JSON.stringify(recent)))
    .catch(() => undefined);
}
