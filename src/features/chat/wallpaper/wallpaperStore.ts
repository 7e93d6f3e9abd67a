import { create } from 'zustand';

import {
  getItemAsync,
  setItemAsync,
} from '../../../services/accountSecureStore';
import { keptUntilSignOut } from '../../../services/keptUntilSignOut';
import { onSignOut } from '../../../services/signOutHooks';

const KEY = 'ovu_wendral_chat_wallpapers';

/** Stands for the theme's own background and is never stored. */
export const DEFAULT_WALLPAPER = 'default';

type ByChat = Readonly<Record<string, string>>;

type ChatWallpapers = {
  /** A preset's key by chat; absent where the default is drawn. */
  byChat: ByChat;
  loaded: boolean;
  /** Never fails. What can't be read now is read at the next call. */
  load: () => Promise<void>;
  set: (conversationId: string, key: string) => Promise<void>;
};

const NOTHING_KNOWN = { byChat: {}, loaded: false };

export const useChatWallpaperStore = create<ChatWallpapers>()((set, get) => ({
  ...NOTHING_KNOWN,
  load: () => stored.get().catch(() => undefined),
  async set(conversationId, key) {
    await get().load();
    const { [conversationId]: _, ...others } = get().byChat;
    const byChat =
      key === DEFAULT_WALLPAPER ? others : { ...others, [conversationId]: key };
    set({ byChat });
    // Without the other chats' choices it would write over them.
    if (get().loaded)
      await setItemAsync(KEY, JSON.stringify(byChat)).catch((error: unknown) =>
        console.warn('[Wallpaper] Could not keep the choice:', error),
      );
  },
}));

const stored = keptUntilSignOut(async () => {
  const byChat = parse(await getItemAsync(KEY));
  useChatWallpaperStore.setState({ byChat, loaded: true });
});

function parse(text: string | null): ByChat {
  try {
    const value: unknown = JSON.parse(text ?? '{}');
    if (typeof value !== 'object' || value === null) return {};
    const entries = Object.entries(value);
    return Object.fromEntries(
      entries.filter(([, key]) => typeof key === 'string'),
    );
  } catch {
    return {};
  }
}

onSignOut(() => useChatWallpaperStore.setState(NOTHING_KNOWN));
