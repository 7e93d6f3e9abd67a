import { expect, test } from 'vitest';

import { twoInChat } from '../../test/chatPhone';
import { done } from '../../test/people';
import { jpegOf, pngOf } from '../../test/pictureHeaders';
import type { MessageType } from '../database/records';
import type { RemoteAttachment } from '../services/backendRows';

const { amal, omar, chat } = await twoInChat({
  with: () => [
    import('../crypto/MediaCryptoService'),
    import('../database/dao/attachmentsDao'),
    import('./attachmentCache'),
    import('./autoDownload'),
    import('./mediaFolder'),
  ],
});
const { setPolicy } = omar.app.useAutoDownloadStore.getState();
setPolicy('documents', 'never');
setPolicy('photos', 'never');

const PREVIEW = jpegOf(320, 240);
const someBytes = (length: number) => {
  const bytes = new Uint8Array(length);
  // More can't be had in one go.
  for (let at = 0; at < length; at += 65_536)
    crypto.getRandomValues(bytes.subarray(at, at + 65_536));
  return bytes;
};

/** A file that Omar has heard of and not fetched. */
async function receive(
  bytes = someBytes(5_000),
  messageType: MessageType = 'document',
) {
  const { clientMessageId } = await amal.sendFile(chat, bytes, {
    messageType,
    storageBucket: 'documents',
    thumbnail: PREVIEW,
    fileName: 'holiday\u202egpj.exe',
  });
  const find = async () => {
    const message = (await omar.read(chat)).filter(
      (each) => each.clientMessageId === clientMessageId,
    );
    return [...(await omar.app.getAttachmentsForMessages(message)).values()];
  };
  await expect.poll(find).toHaveLength(1);
  const [file] = await find();
  const row: RemoteAttachment = await done(
    omar.app.supabase
      .from('attachments')
      .select('*')
      .eq('id', file!.id)
      .single(),
  );
  return { file: file!, row, bytes, read: async () => (await find())[0] };
}

async function fetched(id: string) {
  const { app } = omar;
  const uri = await app.ensureAttachmentCached({ id, localUri: null });
  return uri === null ? null : Buffer.from(await app.files.readBytesAsync(uri));
}

test.each([
  ['nothing', 0],
  ['a few bytes', 5_000],
  ['some pieces', 9 * 2 ** 20 + 1],
])('a file of %s comes as it was', async (_, length) => {
  const { file, bytes } = await receive(someBytes(length));
  const copy = await fetched(file.id);
  expect(copy?.equals(bytes)).toBe(true);
  expect(file.fileName).toBe('holidaygpj.exe');
});

test('a long file goes on where the line broke', async () => {
  const MIB = 2 ** 20;
  const sizes = { sealedWhole: MIB, part: MIB };
  const usual = { ...amal.app.storedSizes };
  Object.assign(amal.app.storedSizes, sizes);
  const { file, row, bytes } = await receive(someBytes(4 * MIB));
  Object.assign(amal.app.storedSizes, usual);
  expect(row.part_count).toBe(5);

  const fetchedParts: string[] = [];
  let isBroken = true;
  omar.setFate((url, init) => {
    const part = /\/object\/sign\/.*(p\d{3})\?/.exec(url)?.[1];
    if (!part || init?.method === 'POST') return 'arrives';
    if (isBroken && part === 'p003') return 'is lost';
    fetchedParts.push(part);
    return 'arrives';
  });
  expect(await fetched(file.id)).toBeNull();
  isBroken = false;
  expect((await fetched(file.id))?.equals(bytes)).toBe(true);
  expect(fetchedParts).toEqual(['p000', 'p001', 'p002', 'p003', 'p004']);
});

test('a phone without room takes no file for damaged, and has it once there is some', async () => {
  const { file, bytes } = await receive(someBytes(9 * 2 ** 20 + 1));
  const { files, isDamaged, isFetchFutile } = omar.app;
  const { openWriterAsync } = files;
  files.openWriterAsync = () =>
    Promise.reject(new Error('ENOSPC: no space left on device, write'));
  expect(await fetched(file.id)).toBeNull();
  expect([isDamaged(file), isFetchFutile(file)]).toEqual([false, true]);
  files.openWriterAsync = openWriterAsync;
  expect((await fetched(file.id))?.equals(bytes)).toBe(true);
  expect(isFetchFutile(file)).toBe(false);
});

test('only the storage service says that a file is gone, and a row takes it back', async () => {
  const { file, row, bytes, read } = await receive();
  const answer = (status: number, body: object | string) =>
    omar.setFate((url) =>
      url.includes('/object/sign/')
        ? new Response(JSON.stringify(body), { status })
        : 'arrives',
    );
  for (const [status, body] of [
    [404, '<html>Welcome to the harbour café</html>'],
    [404, { message: 'Not found' }],
    [400, { statusCode: '403', message: 'Forbidden' }],
  ] as const) {
    answer(status, body);
    expect(await fetched(file.id)).toBeNull();
    expect((await read())?.fileDeletedAt).toBeNull();
  }
  answer(400, { statusCode: '404', message: 'Object not found' });
  expect(await fetched(file.id)).toBeNull();
  expect((await read())?.fileDeletedAt).not.toBeNull();

  omar.setFate(() => 'arrives');
  expect(await fetched(file.id)).toBeNull();
  await omar.app.storeRemoteAttachments([row]);
  expect((await fetched(file.id))?.equals(bytes)).toBe(true);
});

test('a server shows nobody a file or preview that isn’t the sender’s', async () => {
  const { file, row, bytes, read } = await receive();
  const { app } = omar;
  const foreign = jpegOf(320, 200);
  for (const change of [
    { encryption_version: 0, cipher_nonce: null, thumbnail: foreign },
    { thumbnail: foreign },
    { storage_path: '', encryption_version: 0, thumbnail: foreign },
    { id: crypto.randomUUID(), encryption_version: 0, thumbnail: foreign },
  ]) {
    await app.storeRemoteAttachments([{ ...row, ...change }]);
    expect([undefined, PREVIEW]).toContain((await read())?.thumbnail);
  }
  await app.storeRemoteAttachments([row]);
  expect(await read()).toEqual(file);

  // Every member has the key, and may put back a file that was removed.
  const other = await app.MediaCryptoService.encrypt(
    chat,
    row.key_epoch ?? 0,
    someBytes(5_000),
  );
  omar.setFate((url, init) =>
    url.includes('/object/sign/') && init?.method !== 'POST'
      ? new Response(Buffer.from(other.ciphertext))
      : 'arrives',
  );
  const changed = { ...row, cipher_nonce: other.nonceBase64, digest: null };
  await app.storeRemoteAttachments([changed]);
  expect(await fetched(file.id)).toBeNull();
  // One that doesn't open is tried once more with what the server says now.
  omar.setFate(() => 'arrives');
  const old = Buffer.alloc(24).toString('base64url');
  await app.storeRemoteAttachments([{ ...row, cipher_nonce: old }]);
  expect((await fetched(file.id))?.equals(bytes)).toBe(true);
});

test.each<[string, MessageType, [number, number, number?], boolean]>([
  ['the largest photo that is sent', 'image', [4_096, 4_096], true],
  ['a photo that nobody made smaller', 'image', [9_999, 9_999], false],
  ['a scan', 'document', [9_999, 9_999], true],
  ['what claims 529 million points', 'document', [23_000, 23_000], false],
  ['a screenshot of a large phone', 'document', [1_440, 3_200], true],
  ['one that moves', 'document', [1_440, 3_200, 262_140], false],
])(
  '%s is drawn only when that is bearable',
  async (_, messageType, header, isDrawn) => {
    const bytes = pngOf(...header);
    const { file, read } = await receive(bytes, messageType);
    const { app } = omar;
    expect((await fetched(file.id))?.equals(bytes)).toBe(true);
    const address = app.peekAttachmentAddress({ id: file.id, localUri: null });
    expect(address?.startsWith('file:')).toBe(isDrawn);
    // Known without another look, and gone without a trace.
    const held = (await read())!;
    expect(app.peekAttachmentAddress({ ...held, id: '' })).toBe(address);
    await app.forgetCachedAttachment(file);
    const left = await app.files.listAsync(app.MEDIA_FOLDER);
    expect(left.filter((name) => name.startsWith(file.id))).toEqual([]);
  },
);
