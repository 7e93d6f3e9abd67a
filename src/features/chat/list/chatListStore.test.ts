/*
 * Runs the list's store on a test phone against the server, with other people who write to it. The
 * first test changes one thing after another and compares the list, which is mostly patched chat
 * by chat, with a full read of the database; then it starts the phone again. The second checks
 * which chats are read ahead once the list is scrolled.
 */
import { expect, test, vi } from 'vitest';

import { write } from '../../../../supabase/tests/chats';
import { newChatPhone } from '../../../../test/chatPhone';
import { done, newGroup, signUp } from '../../../../test/people';

vi.spyOn(console, 'info').mockReturnValue();

test('the list follows each chat as if all were read anew', async () => {
  const omar = await newChatPhone('omar', {
    with: () => [
      import('../../../crypto/encryptByDefault'),
      import('../../../database/dao/conversationPreviewsDao'),
      import('../../../database/dao/conversationsDao'),
      import('../../../store/unreadBadgeStore'),
      import('../../../sync/deleteConversation'),
      import('../../people/peopleService'),
      import('./chatListStore'),
    ],
  });
  const { app, userId } = omar;
  // The others can only write plainly.
  await app.useEncryptByDefaultStore.getState().setEnabled(false);
  const stop = app.startChatList(userId);
  const shown = () => app.useChatListStore.getState().chats;

  // The order is awaited first, then the whole content. A patch that misplaced a chat or kept an
  // old field would differ from the full read. Both are tried repeatedly, as the list is read
  // again in the background.
  async function follows(...order: string[]) {
    await expect.poll(() => shown().map(({ id }) => id)).toEqual(order);
    await vi.waitFor(async () =>
      expect(shown()).toEqual(await app.getConversationPreviews(userId)),
    );
  }
  async function begin(name: string) {
    const person = await signUp(name);
    const showPhoto = (avatar_url: string | null) =>
      done(
        person.client
          .from('profiles')
          .update({ avatar_url })
          .eq('id', person.id)
          .select('id'),
      );
    await showPhoto(`${person.id}/avatar-1`);
    const chat: string = await done(
      person.client.rpc('create_direct_conversation', { other_user: userId }),
    );
    const say = (content: string) => done(write(person, chat, { content }));
    await say('Hello');
    return { chat, say, id: person.id, showPhoto };
  }
  const amal = await begin('amal');
  const lina = await begin('lina');
  const sami = await begin('sami');
  // They began one after another, so the last one to say hello stands on top.
  await follows(sami.chat, lina.chat, amal.chat);

  await lina.say('Are you there?');
  await follows(lina.chat, sami.chat, amal.chat);

  await expect.poll(() => shown()[0]?.avatarUrl).toBe(`${lina.id}/avatar-1`);
  // The phone hears nothing of this by itself; `refreshProfile` fetches it and lets the list know.
  await lina.showPhoto(null);
  await app.refreshProfile(lina.id);
  await expect.poll(() => shown()[0]?.avatarUrl).toBeNull();

  // Written past the list, so amal rises only with a read of all chats. A read of some sets one
  // for three seconds later.
  await app.setChatMark(amal.chat, userId, 'pinned_at', '2026-01-01T08:00:00Z');
  // Only this is announced.
  await lina.say('Hello?');
  await follows(amal.chat, lina.chat, sami.chat);

  omar.setOnline(false);
  // Offline the message still moves its chat up, but below the pinned one.
  await omar.write(sami.chat, 'On my way');
  await follows(amal.chat, sami.chat, lina.chat);

  await app.deleteChatLocally(sami.chat);
  await follows(amal.chat, lina.chat);
  stop();

  // The next start shows the first ones before it has read the others.
  await app.noteFirstChats([lina.chat]);
  omar.setOnline(true);
  omar.end();
  await omar.reopen();
  // Taken anew after reopening: `app` still belongs to the phone that ended.
  const next = omar.app;
  const counts: number[] = [];
  // Subscribed before the list opens, to catch the very first count. The first chats are shown
  // without touching the badge, so it must go straight to 2, for lina and amal, and not by way of
  // 1.
  next.useUnreadBadgeStore.subscribe(({ unreadChats }) =>
    counts.push(unreadChats),
  );
  await next.openChatList(userId);
  expect(next.useChatListStore.getState().chats).toHaveLength(1);
  const end = next.startChatList(userId);
  await expect.poll(() => counts[0]).toBe(2);
  end();
});

test('chats are read ahead where somebody looks, but no locked one', async () => {
  const { app, person, userId } = await newChatPhone('amal', {
    with: () => [
      import('../../../services/chatLock'),
      import('../../../sync/openChatCache'),
      import('./chatListStore'),
      import('./inSight'),
    ],
  });
  const omar = await signUp('omar');
  for (let number = 0; number < 12; number += 1)
    await newGroup(person, `Group ${number}`, [omar]);
  await app.catchUpAllConversations();
  const stop = app.startChatList(userId);
  const { chats } = await vi.waitUntil(() => {
    const state = app.useChatListStore.getState();
    return state.chats.length === 12 && state;
  });
  // The last two by place, 10 and 11, as the sight below says.
  const [locked = '', open = ''] = chats.slice(-2).map(({ id }) => id);
  await app.useChatLockStore.getState().setLocked(locked, true);

  // Two steps are needed: places that follow none count as the start, and only a change after that
  // reads ahead.
  app.useInSightStore.setState({ ids: [chats[0]?.id ?? ''], places: [0] });
  app.useInSightStore.setState({ ids: [locked, open], places: [10, 11] });
  await vi.waitUntil(() => app.getCachedChat(open));
  // It was in sight too and stands before the open one, so without its lock it would have been
  // read first.
  expect(app.getCachedChat(locked)).toBeNull();
  stop();
});
