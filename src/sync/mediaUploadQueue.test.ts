import { expect, test } from 'vitest';

import {
  type ChatPhone,
  newChatPhone,
  shrinkFiles,
  twoInChat,
} from '../../test/chatPhone';
import { done } from '../../test/people';
import { runJob } from '../../test/runJob';

const { amal, omar, chat } = await twoInChat({
  with: () => [
    import('../database/dao/messageRemovalDao'),
    import('../database/dao/outboxDao'),
    import('../media/attachmentCache'),
    import('./mediaUploadQueue'),
  ],
  atStart: shrinkFiles,
});

const newBytes = (length: number) =>
  crypto.getRandomValues(new Uint8Array(length));

async function find(phone: ChatPhone, id: string) {
  const messages = await phone.read(chat);
  const message = messages.find((each) => each.clientMessageId === id);
  const files =
    message && (await phone.app.getAttachmentsForMessages([message]));
  return { status: message?.syncStatus, file: files?.get(id) };
}

const isSent = (id: string, phone = amal) =>
  expect
    .poll(async () => (await find(phone, id)).status)
    .toMatch(/sent|delivered/);

async function received(id: string): Promise<Uint8Array | null> {
  const { file } = await find(omar, id);
  const uri = file && (await omar.app.ensureAttachmentCached(file));
  return uri ? omar.app.files.readBytesAsync(uri) : null;
}

test('files of every size arrive as they were, and the server reads none', async () => {
  for (const [length, partCount] of [
    [0, 1],
    [300, 1],
    [301, 1],
    [1_200, 4],
  ] as const) {
    const bytes = newBytes(length);
    const { clientMessageId: id } = await amal.sendFile(chat, bytes);
    await isSent(id);
    await expect.poll(() => received(id)).toEqual(bytes);
    const { file } = await find(omar, id);
    expect(file).toMatchObject({ partCount, encryptionVersion: 1 });
    expect(file?.storagePath).toMatch(/-[A-Za-z0-9]{12}\.jpg$/);
  }
});

const isUpload = (url: string, init?: RequestInit) =>
  url.includes('/storage/v1/object/chat-media/') && init?.method === 'POST';

test('an upload goes on where it broke off, whenever that was', async () => {
  const sent: string[] = [];
  amal.setFate((url, init) => {
    if (isUpload(url, init)) sent.push(url);
    return 'arrives';
  });
  const bytes = newBytes(1_500);
  const { clientMessageId: id } = await amal.sendFile(chat, bytes);
  // Each time it lives a little longer.
  for (
    let steps = 4;
    (await find(amal, id)).status === 'sending';
    steps += 17
  ) {
    amal.endAtStep(steps);
    await Promise.race([isSent(id), amal.whenEnded()]);
    amal.end();
    await amal.reopen();
  }
  await expect.poll(() => received(id)).toEqual(bytes);
  expect(sent.length).toBeGreaterThan(3);
  expect(new Set(sent).size, 'parts sent twice').toBe(sent.length);
});

test('a photo stays as it was sent when its message leaves while it is made', async () => {
  const { files } = amal.app;
  const { moveAsync } = files;
  const answers = amal.holdAnswers(/\/messages/);
  files.moveAsync = async (from, to) => {
    if (to.endsWith('-sent.jpg')) {
      answers.release();
      const messageId = async () => (await find(amal, id)).file?.messageId;
      await expect.poll(messageId).not.toBe(id);
    }
    await moveAsync(from, to);
  };
  const bytes = newBytes(9);
  const { clientMessageId: id } = await amal.sendFile(chat, bytes, {
    preparation: 'photo',
  });
  void amal.app.processMediaUploadQueueOnce();
  await expect.poll(() => received(id)).toEqual(bytes);
  files.moveAsync = moveAsync;
  expect((await find(amal, id)).file?.localUri).toMatch(/-sent\.jpg$/);
});

const refusal = (statusCode: string) =>
  new Response(JSON.stringify({ statusCode, error: 'No', message: 'No' }), {
    status: 400,
  });

test.each<[string, { upload?: string; user?: string }, string]>([
  ['the file is too large', { upload: '413' }, 'failed'],
  ['the sign-in has run out', { upload: '403', user: '403' }, 'sending'],
  ['the service is out of order', { upload: '500' }, 'sending'],
  ['a network wants a sign-in', {}, 'sending'],
])(
  'when %s, the file arrives after another try',
  async (_, answers, status) => {
    const bytes = newBytes(200);
    amal.setFate((url, init) => {
      if (url.includes('/auth/v1/user') && answers.user)
        return refusal(answers.user);
      if (!isUpload(url, init)) return 'arrives';
      return answers.upload
        ? refusal(answers.upload)
        : 'is answered by another';
    });
    const { clientMessageId: id } = await amal.sendFile(chat, bytes);
    const db = await amal.app.getDatabase();
    const tried = () =>
      db.getFirstAsync(
        'SELECT 1 FROM media_upload_queue WHERE client_message_id = ? AND last_error IS NOT NULL',
        [id],
      );
    await expect.poll(tried).toBeTruthy();
    expect((await find(amal, id)).status).toBe(status);

    amal.setFate(() => 'arrives');
    expect(await amal.app.retryFailedMessage(id)).toBe(true);
    await isSent(id);
    await expect.poll(() => received(id)).toEqual(bytes);
  },
);

test('a file that is gone is said to be, and its message never leaves', async () => {
  amal.setOnline(false);
  const { clientMessageId: id } = await amal.sendFile(chat, newBytes(9), {
    preparation: 'photo',
  });
  const { file } = await find(amal, id);
  await amal.app.files.removeAsync(file!.localUri!);
  await expect.poll(async () => (await find(amal, id)).status).toBe('failed');
  expect(await amal.app.isOutgoingFileHere(id)).toBe(false);
  amal.setOnline(true);
  await amal.write(chat, 'later');
  await expect.poll(() => omar.texts(chat)).toContain('later');
  expect((await find(omar, id)).status).toBeUndefined();
});

test('a message deleted before its file is there is taken back', async () => {
  amal.setFate((url, init) => (isUpload(url, init) ? 'is lost' : 'arrives'));
  const { clientMessageId: id } = await amal.sendFile(chat, newBytes(9));
  await expect.poll(async () => (await find(omar, id)).status).toBe('sent');
  await amal.app.deleteMessageLocally(id);
  amal.setFate(() => 'arrives');
  await expect
    .poll(
      async () =>
        (await omar.read(chat)).find((each) => each.clientMessageId === id)
          ?.deletedAt,
    )
    .toBeTruthy();
});

test('the server lets go of a file that both have, and a new phone gets it back', async () => {
  const bytes = newBytes(1_500);
  const { clientMessageId: id } = await amal.sendFile(chat, bytes);
  await expect.poll(() => received(id)).toEqual(bytes);
  const { file } = await find(omar, id);
  for (const { app } of [amal, omar])
    await done(app.supabase.rpc('mark_attachment_copies', { ids: [file!.id] }));
  const isLetGo = async () => {
    await runJob('expire stored media');
    const [row] = await done(
      omar.app.supabase.from('attachments').select('*').eq('id', file!.id),
    );
    return row.storage_deleted_at;
  };
  await expect.poll(isLetGo).toBeTruthy();
  await runJob('storage and media requests');

  // The old phone is lost.
  amal.end();
  const newPhone = await newChatPhone('amal again', {
    number: amal.number,
    with: () => import('../media/attachmentCache'),
  });
  await newPhone.app.catchUpAllConversations();
  // A download broke off before; what is put back is sealed anew and doesn't fit.
  const known = (await find(newPhone, id)).file ?? expect.fail();
  const begun = `${newPhone.app.cacheFileFor(known)}.p0`;
  await newPhone.app.files.writeAsync(begun, newBytes(400));
  // Told while nobody listens: the new phone has to ask by itself.
  newPhone.setUnheard(/"attachment"/);
  await expect
    .poll(async () => {
      await runJob('storage and media requests');
      await newPhone.app.catchUpAllConversations();
      const { file } = await find(newPhone, id);
      const uri = file && (await newPhone.app.ensureAttachmentCached(file));
      return uri ? newPhone.app.files.readBytesAsync(uri) : null;
    })
    .toEqual(bytes);
  newPhone.end();
});
