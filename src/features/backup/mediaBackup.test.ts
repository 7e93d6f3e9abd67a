/*
 * Takes media through backup, loss and restore on simulated phones, with a storage bucket whose
 * contents the tests read and change directly. A test mostly sends files, backs them up, drops the
 * local ones and compares hashes after the restore. Requests pass through a fate that can record,
 * refuse or lose them. The tests share one phone, one chat and one bucket folder, so they have to
 * run one after another, and the setup before each clears what the last one left.
 */
import { createHash } from 'node:crypto';

import { beforeEach, expect, test, vi } from 'vitest';

import {
  type ChatPhone,
  newChatPhone,
  twoInChat,
} from '../../../test/chatPhone';
import { done } from '../../../test/people';
import type { Fate } from '../../../test/phone';
import { runJob } from '../../../test/runJob';

/**
 * A function, because a second phone loads the same modules again later on.
 */
const loadBackups = () =>
  [
    import('./backupService'),
    import('./backupSettings'),
    import('./mediaBackup'),
    import('./mediaCopies'),
    import('./mediaRestoreStore'),
    import('./restoreBackup'),
    import('../../database/dao/cacheDao'),
    import('../../database/dao/heldFilesDao'),
    import('../../database/dao/mediaBackupDao'),
    import('../../database/dao/messageRemovalDao'),
    import('../../database/dao/syncStateDao'),
    import('../../media/attachmentCache'),
    import('../../media/autoDownload'),
    import('../../platform/sodium'),
    import('../../sync/deleteConversation'),
    import('../../sync/mediaCare'),
  ] as const;
const { amal, omar, chat } = await twoInChat({ with: loadBackups });
const { app, userId } = amal;
const bucket = app.supabase.storage.from('encrypted-backups');
const PART = 1_100_000;
// Small parts keep the test files small: 2,500,000 bytes already make three parts of at most
// 1,100,000.
app.copySizes.part = PART;

const someBytes = (length = 5_000) => {
  const bytes = new Uint8Array(length);
  // More can't be had in one go.
  for (let at = 0; at < length; at += 65_536)
    crypto.getRandomValues(bytes.subarray(at, at + 65_536));
  return Buffer.from(bytes);
};

const hashOf = (bytes: Uint8Array) =>
  createHash('sha256').update(bytes).digest('hex');

/** What a phone has of the chat's files: null where one isn't here. */
const contentsOf = async (phone: ChatPhone) =>
  Promise.all(
    (await phone.files(chat)).map(async ({ localUri }) =>
      localUri === null
        ? null
        : hashOf(await phone.app.files.readBytesAsync(localUri)),
    ),
  );
const contents = () => contentsOf(amal);

/** Each has arrived, with the id that the server gave it. */
async function send(
  files: Buffer[],
  options?: Parameters<typeof amal.sendFile>[2],
) {
  // Files sent earlier in the same test are cut off by this count, so the ids returned match the
  // files passed in, in their order.
  const before = (await amal.files(chat)).length;
  for (const bytes of files) {
    const { clientMessageId } = await amal.sendFile(chat, bytes, options);
    await expect
      .poll(async () =>
        (await amal.read(chat)).find(
          (each) => each.clientMessageId === clientMessageId,
        ),
      )
      .toHaveProperty('syncStatus', expect.stringMatching(/sent|delivered/));
  }
  return (await amal.files(chat)).slice(before).map(({ id }) => id);
}

const copies = async () =>
  (await done(bucket.list(`${userId}/media`))).map(({ name }) => name);

/** As on a new phone that has the chats already. */
async function loseFiles() {
  // The marks of what is backed up stay, since the restore looks for files that have a mark but no
  // local file.
  for (const { id, localUri } of await amal.files(chat)) {
    if (localUri !== null) await app.files.removeAsync(localUri);
    await app.setAttachmentLocalUri(id, null);
  }
  const now = new Date().toISOString();
  await app.writeSyncState(app.MEDIA_RESTORE_PENDING_KEY, now);
}

const isPending = async () =>
  (await app.readSyncState(app.MEDIA_RESTORE_PENDING_KEY)) !== null;

beforeEach(async () => {
  await app.clearConversationMessages(chat);
  const left = await copies();
  // A first test finds nothing to remove, and an empty list is not worth a request.
  if (left.length > 0)
    await bucket.remove(left.map((name) => `${userId}/media/${name}`));
  await app.removeSyncState(app.MEDIA_RESTORE_PENDING_KEY);
  // A new key for each test, dated a second back: copies made from now on are then newer than the
  // key and count as its own, even if the clocks differ slightly.
  await app.storeMediaKey(
    app.sodium.toBase64(app.sodium.randomBytes(32)),
    new Date(Date.now() - 1_000).toISOString(),
  );
  // Fate and policy outlive a test that changes them, so both are put back here.
  amal.setFate(() => 'arrives');
  app.useAutoDownloadStore.getState().setPolicy('photos', 'always');
});

test('files of every size come back, and what opens once is in no backup', async () => {
  // The two sizes at the edge differ by one byte: 1,099,945 bytes still fit into one object,
  // 1,099,946 need two. The 0 stays an empty file, as the default length only replaces undefined.
  const all = [0, 5_000, PART - 55, PART - 54, 2_500_000].map(someBytes);
  const [empty, small, full, larger, long] = await send(all);
  await send([someBytes()], { messageType: 'view_once_image' });
  const [video] = await send([someBytes()], { mimeType: 'video/mp4' });
  const steps: string[] = [];
  const result = await app.backUpMedia(userId, false, (...step) =>
    steps.push(step.join('/')),
  );
  // Seven files were sent, but the one that opens once and the video don't even enter the total.
  expect(result).toEqual({ uploaded: 5, left: 0 });
  expect(steps).toEqual(['0/5', '1/5', '2/5', '3/5', '4/5', '5/5']);
  expect((await copies()).toSorted()).toEqual(
    [
      `${empty}.bin`,
      `${small}.bin`,
      `${full}.bin`,
      `${larger}.bin.p000`,
      `${larger}.bin.p001`,
      `${long}.bin.p000`,
      `${long}.bin.p001`,
      `${long}.bin.p002`,
    ].toSorted(),
  );
  // The five others are marked by now, so only the video is left to go up.
  expect(await app.backUpMedia(userId, true)).toMatchObject({ uploaded: 1 });
  expect(await copies()).toContain(`${video}.bin`);
  // Counts files and not objects: the nine objects in the bucket belong to six files.
  expect(await app.cloudMediaSummary()).toMatchObject({ files: 6 });

  await loseFiles();
  await app.restoreBackedUpMediaIfPending();
  expect((await contents()).slice(0, 5)).toEqual(all.map(hashOf));
});

/** Names of the copies that are sent from now on; `answer` may refuse them. */
function watchUploads(answer: (name: string) => Fate = () => 'arrives') {
  const sent: string[] = [];
  // Setting a new fate replaces the former one, so a list from an earlier call stops growing. Only
  // uploads into the media folder are noted; everything else passes.
  amal.setFate((url, init) => {
    const name = /encrypted-backups\/.*\/media\/(.*)$/.exec(url)?.[1];
    if (init?.method !== 'POST' || !name) return 'arrives';
    sent.push(name);
    return answer(name);
  });
  return sent;
}

test('a file that fails holds up no other', async () => {
  const ids = await send([someBytes(), someBytes(), someBytes()]);
  const [gone] = await amal.files(chat);
  // A file that is no longer in the folder is left out before the count, so the error below speaks
  // of 1 file and not of 2.
  await app.files.removeAsync(gone!.localUri!);
  const sent = watchUploads((name) =>
    name === `${ids[2]}.bin`
      ? Response.json({ statusCode: '413', message: 'Too large' })
      : 'arrives',
  );
  await expect(app.backUpMedia(userId, false)).rejects.toThrow(
    'Some files could not be backed up: 1.',
  );
  // The newest goes first. The refused file is therefore tried before the other one, which shows
  // that the run went on after it.
  expect(sent).toEqual([`${ids[2]}.bin`, `${ids[1]}.bin`]);
  watchUploads();
  expect(await app.backUpMedia(userId, false)).toEqual({
    uploaded: 1,
    left: 0,
  });
});

test('a large file goes on where its time or its Wi-Fi was over', async () => {
  const bytes = someBytes(2_500_000);
  const [id] = await send([bytes]);
  // Only the date is faked: timers stay real, or polling and requests would stand still.
  vi.useFakeTimers({ toFake: ['Date'] });
  const deadlineAt = Date.now() + 60_000;
  const first = watchUploads(() => {
    // The clock reaches the deadline while the first part is on its way. That part still arrives,
    // and the check before the next one ends the run.
    vi.setSystemTime(deadlineAt);
    return 'arrives';
  });
  const result = await app.backUpMedia(userId, false, undefined, {
    deadlineAt,
  });
  vi.useRealTimers();
  expect(result).toEqual({ uploaded: 0, left: 1 });
  expect(first).toEqual([`${id}.bin.p000`]);
  // The file has no mark yet, but it is still waiting to go up, so pruning has to leave its first
  // part alone.
  await app.pruneMediaBackup(userId);
  const rest = watchUploads();
  await app.backUpMedia(userId, false);
  // The second run takes over the part that is there and sends only the other two.
  expect(rest).toEqual([`${id}.bin.p001`, `${id}.bin.p002`]);
  await loseFiles();
  const fetched: string[] = [];
  amal.setFate((url) => {
    const part = /\.bin\.(p\d+)\?token/.exec(url)?.[1];
    if (part) fetched.push(part);
    // The network is asked about again before each part, so the restore stops after this one.
    if (part === 'p000') app.setNetwork('cellular');
    return 'arrives';
  });
  await app.restoreBackedUpMediaIfPending();
  expect(fetched).toEqual(['p000']);
  // Nobody calls the restore here: the listener that was set while waiting for Wi-Fi starts it,
  // and it goes on at the second part.
  app.setNetwork('wifi');
  await expect.poll(contents).toEqual([hashOf(bytes)]);
  expect(fetched).toEqual(['p000', 'p001', 'p002']);
});

test('the server can neither hand over one photo for another nor have a damaged one fetched again and again', async () => {
  const photos = [someBytes(), someBytes(), someBytes()];
  const ids = await send(photos);
  await app.backUpMedia(userId, false);
  const paths = ids.map((id) => `${userId}/media/${id}.bin`);
  const [one, other] = await Promise.all(
    paths.slice(0, 2).map((path) => done(bucket.download(path))),
  );
  // An upload to a name that exists is refused, so the copies have to go before others take their
  // places.
  await done(bucket.remove(paths.slice(0, 2)));
  await done(bucket.upload(paths[0]!, other!));
  // The first photo now has the copy of the second, and the second has the beginning of the first
  // one's.
  await done(bucket.upload(paths[1]!, one!.slice(0, 2_000)));
  // Nor do they come from elsewhere.
  app.useAutoDownloadStore.getState().setPolicy('photos', 'never');
  await loseFiles();
  // Earlier releases sent files without one.
  const db = await app.getDatabase();
  // With no digest to compare, the copy itself has to show that it is not this file's.
  await db.runAsync('UPDATE attachments SET digest = NULL');
  await app.restoreBackedUpMediaIfPending();
  expect(await contents()).toEqual([null, null, hashOf(photos[2]!)]);
  // A copy that can't be opened loses its mark and counts as dealt with. If it kept the mark, the
  // restore would stay pending and fetch it each time.
  expect(await isPending()).toBe(false);
  expect(await app.getBackedUpAttachmentIds()).toEqual([ids[2]]);
});

test('copies go with their message, and those of an earlier key with the last backup that opens them', async () => {
  const [kept] = await send([someBytes(), someBytes()]);
  await app.backUpMedia(userId, false);
  const [, message] = await amal.read(chat);
  await app.deleteMessageLocally(message!.id);
  // One message is gone, so there are fewer marks than copies, and pruning looks through the
  // bucket instead of returning early.
  await app.pruneMediaBackup(userId);
  expect(await copies()).toEqual([`${kept}.bin`]);

  const earlier = `${userId}/2027-01-01T00-00-00-000Z.ovuwbackup`;
  const type = { contentType: 'application/octet-stream' };
  // Nine bytes will do: pruning looks at when a backup was made and never opens it.
  await done(bucket.upload(earlier, new Uint8Array(9), type));
  const foreign = `${crypto.randomUUID()}.bin`;
  await done(
    bucket.upload(`${userId}/media/${foreign}`, new Uint8Array(9), type),
  );
  // The new key must be later than the copies above, or they would count as made with it.
  await new Promise((resolve) => setTimeout(resolve, 10));
  const key = app.sodium.toBase64(app.sodium.randomBytes(32));
  await app.storeMediaKey(key, new Date().toISOString());
  const sent = watchUploads();
  await app.backUpMedia(userId, false);
  // The copy under the earlier key doesn't count as begun, so the file is sent again from its
  // start and takes the same name.
  expect(sent).toEqual([`${kept}.bin`]);
  await app.pruneMediaBackup(userId);
  // The foreign copy stays beside the new one, because a backup of the chats from before the new
  // key is still there.
  expect(await copies()).toHaveLength(2);
  await done(bucket.remove([earlier]));
  await app.pruneMediaBackup(userId);
  expect(await copies()).toEqual([`${kept}.bin`]);
});

test('restored files wait for Wi-Fi, and not for who deletes all media meanwhile', async () => {
  const photos = [someBytes(), someBytes()];
  await send(photos);
  await app.backUpMedia(userId, false);
  await loseFiles();
  app.setNetwork('cellular');
  await app.restoreBackedUpMediaIfPending();
  expect(app.useMediaRestoreStore.getState().waitingForWifi).toBe(true);
  expect(await contents()).toEqual([null, null]);
  // The change of network alone brings the files; the restore isn't called again.
  app.setNetwork('wifi');
  await expect.poll(contents).toEqual(photos.map(hashOf));
  // The files are there a little before the restore is noted as finished, hence the polling.
  await expect.poll(isPending).toBe(false);

  await loseFiles();
  // Gives the deletion a later time than the one noted for the restore.
  await new Promise((resolve) => setTimeout(resolve, 10));
  await app.deleteLocalMedia();
  await app.restoreBackedUpMediaIfPending();
  expect(await contents()).toEqual([null, null]);
  // Deleting media from the phone is no reason to delete their copies: both are still in the
  // bucket.
  await app.pruneMediaBackup(userId);
  expect(await copies()).toHaveLength(2);
});

test('a file that is wanted elsewhere meanwhile is fetched once', async () => {
  const photos = [someBytes(), someBytes(), someBytes()];
  const ids = await send(photos);
  await app.backUpMedia(userId, false);
  await loseFiles();
  const fetched: string[] = [];
  amal.setFate((url) => {
    // Counts downloads from any bucket, so a second fetch from the chat's own storage would show
    // as well.
    if (/\/object\/sign\/.*token=/.test(url)) fetched.push(url);
    return 'arrives';
  });
  const look = (id: string) =>
    app.ensureAttachmentCached({ id, localUri: null });
  const [first, ...others] = ids;
  // Not awaited, so that the restore meets a download that has already begun.
  const looking = look(first!);
  const restored = app.restoreBackedUpMediaIfPending();
  // More than one download means that the restore is under way too when the other files are asked
  // for.
  await expect.poll(() => fetched.length).toBeGreaterThan(1);
  const found = await Promise.all([looking, ...others.map(look)]);
  await restored;
  expect(found).not.toContain(null);
  expect(await contents()).toEqual(photos.map(hashOf));
  expect(fetched).toHaveLength(3);
});

test('files come back also to chats that are cleared and fetched anew meanwhile', async () => {
  // Eight files are more than the three that are fetched at once, so some are still to come when
  // the chats are cleared.
  const photos = Array.from({ length: 8 }, () => someBytes());
  await send(photos);
  await app.backUpMedia(userId, false);
  await loseFiles();
  let clearing: Promise<unknown> | undefined;
  amal.setFate((url) => {
    // Clears only once, at the first download, however many follow.
    if (/\.bin\?token/.test(url)) clearing ??= app.clearCachedChats();
    return 'arrives';
  });
  await app.restoreBackedUpMediaIfPending();
  await clearing;
  // Picks up what the first call had to leave; if that one finished, this returns at once.
  await app.restoreBackedUpMediaIfPending();
  expect(await contents()).toEqual(photos.map(hashOf));
});

test('a restore that fails again and again ends, and goes on with others', async () => {
  await send(Array.from({ length: 14 }, () => someBytes(100)));
  await app.backUpMedia(userId, false);
  await loseFiles();
  const asked = new Set<string>();
  amal.setFate((url) => {
    const name = /sign\/encrypted-backups\/.*\/media\/([^?]*)/.exec(url)?.[1];
    if (name) asked.add(name);
    return name ? 'is lost' : 'arrives';
  });
  await app.restoreBackedUpMediaIfPending();
  // The restore gives up after 3 * 3 = 9 failures in a row. Two more downloads can be under way at
  // the ninth, which makes 11 at most.
  expect(asked.size).toBeLessThan(12);
  await app.restoreBackedUpMediaIfPending();
  // Files that failed go to the end of the next run, so those not asked for yet get their turn
  // before it gives up too.
  expect(asked.size).toBe(14);
  expect(await isPending()).toBe(true);

  amal.setFate(() => 'arrives');
  const hasNoRoom = () => app.useMediaRestoreStore.getState().hasNoRoom;
  // Lost requests are not taken for a full disk.
  expect(hasNoRoom()).toBe(false);
  const fetching = vi
    .spyOn(app.files, 'downloadAsync')
    .mockRejectedValue(new Error('write failed: ENOSPC (No space left)'));
  await app.restoreBackedUpMediaIfPending();
  expect(hasNoRoom()).toBe(true);
  fetching.mockRestore();
  await app.restoreBackedUpMediaIfPending();
  expect(hasNoRoom()).toBe(false);
  expect(await isPending()).toBe(false);
});

test('what no copy has and the server has let go of comes from the phones of others', async () => {
  const bytes = someBytes();
  await omar.sendFile(chat, bytes);
  await expect.poll(contents).toEqual([hashOf(bytes)]);
  // Fails the test right here if there is no file, so that the id needs no further check.
  const [{ id } = expect.fail()] = await amal.files(chat);
  const isLetGo = async () => {
    await runJob('expire stored media');
    const { data } = await app.supabase
      .from('attachments')
      .select('storage_deleted_at')
      .eq('id', id);
    return data?.[0]?.storage_deleted_at;
  };
  await expect.poll(isLetGo).toBeTruthy();
  await runJob('storage and media requests');
  await loseFiles();
  // There is no copy in the backup, so the restore goes straight on to asking for missing files.
  await app.restoreBackedUpMediaIfPending();
  const comesBack = async () => {
    // The job runs with each poll, as the request and the answer of the other phone may need a
    // pass each.
    await runJob('storage and media requests');
    return contents();
  };
  await expect.poll(comesBack).toEqual([hashOf(bytes)]);
});

test('a new phone gets the files of a lost one, and backs up its own anew', async () => {
  const photos = [someBytes(), someBytes()];
  await send(photos);
  await app.backUpMedia(userId, false);
  // Carries the media key, without which the copies could not be opened on another phone.
  const backup = await app.uploadEncryptedBackup(null);
  const code = await app.getRecoveryCode();

  // Skips the restore at first, and then has a media key of its own.
  const { number } = amal;
  // The same number makes it a second phone of the same account, with the same folder in the
  // bucket.
  const phone = await newChatPhone('amal 2', { number, with: loadBackups });
  await phone.app.runFullSyncPass();
  const own = someBytes();
  await phone.sendFile(chat, own);
  const newest = async () => (await phone.files(chat)).at(-1);
  // The file must have arrived on the server: the restore below replaces this phone's database,
  // and the file then has to come from the chat.
  await expect.poll(newest).toHaveProperty('storagePath', expect.any(String));
  await expect
    .poll(async () => (await phone.read(chat)).at(-1)?.syncStatus)
    .toMatch(/sent|delivered/);
  await phone.app.backUpMedia(userId, false);
  expect(await newest()).toHaveProperty('backedUpAt', expect.any(String));

  await phone.app.restoreBackup(backup, code);
  phone.end();
  await phone.reopen();
  await phone.app.restoreBackedUpMediaIfPending();
  const hashes = () => contentsOf(phone);
  await expect.poll(hashes).toEqual([...photos, own].map(hashOf));
  // The restored key can't open the copy that this phone made with its own, so that one photo goes
  // up again. The two older ones keep their copies.
  expect(await phone.app.backUpMedia(userId, false)).toEqual({
    uploaded: 1,
    left: 0,
  });
});
