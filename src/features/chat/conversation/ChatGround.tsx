import { useEffect, type ReactNode } from 'react';

import { presetFor } from '../wallpaper/presets';
import { ChatWallpaper } from '../wallpaper/WallpaperBackground';
import { useChatWallpaperStore } from '../wallpaper/wallpaperStore';

type Props = { conversationId: string; children: ReactNode };

/** The wallpaper that was chosen for this chat. */
export function ChatGround({ conversationId, children }: Props) {
  const key = useChatWallpaperStore(({ byChat }) => byChat[conversationId]);
  useEffect(() => {
    void useChatWallpaperStore.getState().load();
  }, []);
  return <ChatWallpaper preset={presetFor(key)}>{children}</ChatWallpaper>;
}
