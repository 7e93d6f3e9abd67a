import { expect, test } from 'vitest';

import { newChatPhone } from '../../../../test/chatPhone';
import { signUp } from '../../../../test/people';
import { newPhone } from '../../../../test/phone';

const load = async () => ({
  ...(await import('../../../database/dao/uploadQueueDao')),
  ...(await import('../../../platform/files')),
  ...(await import('./changeMessage')),
  ...(await import('../openChat/messageFeed')),
  ...(await import('./sendFiles')),
});
type App = Awaited<ReturnType<typeof load>>;

const photo = ({ files, mediaItem }: App, caption: string) =>
  mediaItem(
    {
      uri: `${files.cacheFolder}${caption}.jpg`,
      kind: 'image',
      width: 40,
      height: 30,
      durationMs: null,
      byteSize: 0,
      mimeType: 'image/jpeg',
    },
    { caption },
  );

test('one file that is gone holds up no other, and all keep their order', async () => {
  const app = await newPhone('sender').start(load);
  const id = 'chat';
  const feed = app.createMessageFeed(id);
  await feed.reload();
  const captions = ['first', 'gone', 'third'];
  const items = captions.map((caption) => photo(app, caption));
  for (const { caption, file } of items)
    if (caption !== 'gone') await app.files.writeAsync(file.localUri, 'photo');

  const texts = (from = feed) => {
    const { messages, attachments } = from.store.getState();
    return messages
      .filter(({ clientMessageId }) => attachments.has(clientMessageId))
      .map(({ content }) => content)
      .reverse();
  };
  const sending = app.sendFiles({ id, ownUserId: 'amal', feed }, items);
  expect(texts()).toEqual(captions);
  // The person may leave the chat, and come back before a long file is kept.
  const reopened = app.createMessageFeed(id);
  await reopened.reload();
  expect(texts(reopened)).toEqual(captions);

  expect(await sending).toEqual([items[1]]);
  for (const open of [feed, reopened]) {
    await open.reload();
    expect(texts(open)).toEqual(['first', 'third']);
  }
  expect(await app.readNextUnprepared()).toMatchObject({
    byteSize: 5,
    preparation: 'photo',
  });
});

test('photos go out in their order although the application ends before they are copied', async () => {
  const friend = await signUp('friend');
  const amal = await newChatPhone('amal');
  const app = await load();
  const id = await amal.app.openDirectConversation(friend.id);
  const captions = ['first', 'second', 'gone', 'last'];
  const items = captions.map((caption) => photo(app, caption));
  for (const { caption, file } of items)
    await app.files.writeAsync(file.localUri, `photo of the ${caption}`);

  const { moveAsync } = app.files;
  let moved = 0;
  app.files.moveAsync = async (...way) => {
    moved += 1;
    return moved > 1 ? new Promise(() => undefined) : moveAsync(...way);
  };
  const feed = app.createMessageFeed(id);
  void app.sendFiles({ id, ownUserId: amal.userId, feed }, items);
  // The first may be on its way already, and is moved once more for that.
  await expect.poll(() => moved).toBeGreaterThan(1);
  await app.files.removeAsync(items[2]?.file.localUri ?? '');
  amal.end();

  await amal.reopen();
  expect(await amal.texts(id)).toEqual(captions);
  await expect
    .poll(async () =>
      (await amal.read(id)).map(({ content, refusal }) => [content, refusal]),
    )
    .toEqual([
      ['first', null],
      ['second', null],
      ['last', null],
      ['gone', 'This file is no longer on your phone.'],
    ]);
  await expect
    .poll(() => friend.client.from('attachments').select('id'))
    .toMatchObject({ data: { length: 3 } });
});

test('a photo that is deleted before it is copied never goes out', async () => {
  const friend = await signUp('friend');
  const amal = await newChatPhone('amal');
  const app = await load();
  const id = await amal.app.openDirectConversation(friend.id);
  const captions = ['first', 'regretted', 'last'];
  const items = captions.map((caption) => photo(app, caption));
  for (const { caption, file } of items)
    await app.files.writeAsync(file.localUri, `photo of the ${caption}`);
  const feed = app.createMessageFeed(id);
  const sending = app.sendFiles({ id, ownUserId: amal.userId, feed }, items);
  const regretted = feed.store
    .getState()
    .messages.find(({ content }) => content === 'regretted');
  await app.deleteForEveryone(regretted ?? expect.fail());
  await sending;

  expect(await amal.texts(id)).toEqual(['first', 'last']);
  await expect
    .poll(() => friend.client.from('attachments').select('id'))
    .toMatchObject({ data: { length: 2 } });
});

test('what was copied before the application ended is sent after it', async () => {
  const friend = await signUp('friend');
  const amal = await newChatPhone('amal');
  const app = await load();
  const id = await amal.app.openDirectConversation(friend.id);
  const captions = ['first', 'second', 'third'];
  const items = [...captions, 'last'].map((caption) => photo(app, caption));
  for (const { caption, file } of items)
    await app.files.writeAsync(file.localUri, `photo of the ${caption}`);

  // Something else has the database to itself.
  const database = await amal.app.getDatabase();
  void database.withTransactionAsync(() => new Promise(() => undefined));
  amal.app.setAppVisibility('background');
  const feed = app.createMessageFeed(id);
  void app.sendFiles({ id, ownUserId: amal.userId, feed }, items);
  await expect
    .poll(() => app.files.listAsync(amal.app.MEDIA_FOLDER))
    .toHaveLength(items.length);
  amal.end();

  await amal.reopen();
  const kept = await amal.texts(id);
  expect(kept.slice(0, 3)).toEqual(captions);
  const [first] = await amal.files(id);
  expect(await amal.app.files.readTextAsync(first?.localUri ?? '')).toBe(
    'photo of the first',
  );
  await expect
    .poll(() => friend.client.from('attachments').select('id'))
    .toMatchObject({ data: { length: kept.length } });
});
