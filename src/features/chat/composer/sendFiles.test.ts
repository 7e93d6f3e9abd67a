import { expect, test } from 'vitest';

import { newPhone } from '../../../../test/phone';

const app = await newPhone('sender').start(async () => ({
  ...(await import('../../../database/dao/uploadQueueDao')),
  ...(await import('../../../platform/files')),
  ...(await import('../conversation/messageFeed')),
  ...(await import('./sendFiles')),
}));

test('one file that is gone holds up no other, and all keep their order', async () => {
  const id = 'chat';
  const feed = app.createMessageFeed(id);
  await feed.reload();
  const captions = ['first', 'gone', 'third'];
  const items = captions.map((caption) =>
    app.mediaItem(
      {
        uri: `${app.files.cacheFolder}${caption}.jpg`,
        kind: 'image',
        width: 40,
        height: 30,
        durationMs: null,
        byteSize: 0,
        mimeType: 'image/jpeg',
      },
      { caption },
    ),
  );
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
