/*
 * Checks when a chat drawn ahead of its opening may still be shown. Each change to how chats look
 * must make the drawn one stale, after which it is drawn anew for the next round. Emptying the
 * cache of read chats must not.
 */
import { expect, test, vi } from 'vitest';

import { write } from '../../../../supabase/tests/chats';
import { newChatPhone } from '../../../../test/chatPhone';
import { done, signUp } from '../../../../test/people';

test('a chat that waits drawn is not shown as it looked before a change', async () => {
  vi.spyOn(console, 'info').mockReturnValue();
  const { app, userId } = await newChatPhone('amal', {
    with: () => [
      import('../../../crypto/encryptByDefault'),
      import('../../../store/networkStore'),
      import('../../../sync/chatWarmup'),
      import('../../../sync/openChatCache'),
      import('../../../theme/appearanceStore'),
      import('./chatListStore'),
      import('../wallpaper/wallpaperStore'),
      import('./drawnAhead'),
    ],
  });
  // Omar can only write plainly.
  await app.useEncryptByDefaultStore.getState().setEnabled(false);
  const omar = await signUp('omar');
  const id: string = await done(
    omar.client.rpc('create_direct_conversation', { other_user: userId }),
  );
  await done(write(omar, id, { content: 'Hello' }));
  const stop = app.startChatList(userId);
  const drawn = () =>
    vi.waitUntil(async () => {
      const { chats } = app.useChatListStore.getState();
      // Asked again on each try, since a chat can be drawn only from what was read, and a change
      // may have made that useless.
      await app.prefetchChat(id);
      // Until the list is read there is no first chat, and a falsy result keeps the wait going.
      const chat = chats[0] && app.chatAhead(chats[0]);
      return chat && app.isFresh(chat) && chat;
    });

  for (const change of [
    () => app.useAppearanceStore.getState().setChatTextSize('large'),
    () => app.useChatWallpaperStore.getState().set(id, 'mint'),
    () => app.useNetworkStore.getState().setSatellite(true),
  ]) {
    // Fresh at this point, so what makes it stale below can only be the change.
    const chat = await drawn();
    await change();
    expect(app.isFresh(chat)).toBe(false);
  }
  const chat = await drawn();
  // As when many others were read since.
  app.clearChatCache();
  // What is drawn holds its own content, so it stays good without the cache.
  expect(app.isFresh(chat)).toBe(true);
  stop();
});
