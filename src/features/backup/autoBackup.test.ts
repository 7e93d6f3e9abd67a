import { afterEach, expect, test, vi } from 'vitest';

import { newChatPhone, twoInChat } from '../../../test/chatPhone';
import type { BackupProgress } from './autoBackup';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

const loadBackups = () =>
  [
    import('./autoBackup'),
    import('./backupService'),
    import('./backupSettings'),
    import('./mediaBackup'),
    import('./mediaCopies'),
    import('./restoreOffer'),
    import('../../database/dao/messageRemovalDao'),
    import('../../database/dao/messagesDao'),
    import('../../database/dao/syncStateDao'),
    import('../../platform/sqlite'),
    import('../../startup/startBackups'),
    import('../../sync/backgroundSend'),
  ] as const;

/** Nobody has a backup yet, so nothing is offered. */
async function amalWithMessages() {
  const { amal, chat } = await twoInChat({ with: loadBackups });
  await amal.app.loadRestoreOffer();
  await amal.send(chat, 'Hello');
  const paths = async () =>
    (await amal.app.listCloudBackups()).map(({ path }) => path);
  return { amal, chat, paths };
}

afterEach(() => {
  vi.useRealTimers();
});
/** The time is what the test says. */
const holdClock = () => vi.useFakeTimers({ toFake: ['Date'] });
const after = (ms: number) => vi.setSystemTime(Date.now() + ms);

test('a backup is made each day by itself, over Wi-Fi, and two are kept', async () => {
  const { amal, chat, paths } = await amalWithMessages();
  const { app } = amal;
  holdClock();
  const startedAt = Date.now();
  const stop = app.startBackups();
  await app.runFullSyncPass();
  await expect.poll(paths).toHaveLength(1);
  await vi.waitUntil(app.lastAutoBackupAt);
  stop();
  expect(await app.lastBackupSize()).toBe(
    (await app.listCloudBackups())[0]?.size,
  );

  let requests = 0;
  amal.setFate((url) => {
    if (/encrypted-backups/.test(url)) requests += 1;
    return 'arrives';
  });
  /** Whether one was due. */
  async function isMade() {
    const before = await app.lastAutoBackupAt();
    await app.runAutoBackupIfDue();
    return (await app.lastAutoBackupAt()) !== before;
  }
  const [first] = await paths();
  after(22 * HOUR - MINUTE);
  requests = 0;
  expect(await isMade()).toBe(false);
  after(MINUTE);
  app.setNetwork('cellular');
  expect(await isMade()).toBe(false);
  expect(requests).toBe(0);
  await app.setBackupNetwork('any');
  expect(await isMade()).toBe(true);
  after(DAY);
  app.setNetwork('wifi');
  expect(await isMade()).toBe(true);
  const kept = await paths();
  expect(kept).toHaveLength(2);
  expect(kept).not.toContain(first);

  // As an earlier release noted it.
  await app.writeSyncState('auto_backup_off', '1');
  after(DAY);
  expect(await isMade()).toBe(false);
  await app.setBackupFrequency('weekly');
  after(5 * DAY);
  expect(await isMade()).toBe(false);
  after(DAY);
  await app.setBackupFrequency('manual');
  expect(await isMade()).toBe(false);
  await app.setBackupFrequency('weekly');
  expect(await isMade()).toBe(true);

  // The system starts the script alone, and the clock was ahead until now.
  await amal.send(chat, 'Good night');
  amal.end();
  vi.setSystemTime(startedAt);
  await amal.wake();
  const woken = amal.app;
  await woken.sendInBackground((deadlineAt) =>
    woken.runAutoBackupIfDue({ deadlineAt }),
  );
  expect(await woken.lastAutoBackupAt()).toBe(new Date().toISOString());
});

test('after failures the next try waits, also where the system cut one short', async () => {
  const { amal, paths } = await amalWithMessages();
  holdClock();
  let tries = 0;
  let isCutShort = false;
  amal.setFate((url) => {
    if (!/object\/encrypted-backups.*ovuwbackup/.test(url)) return 'arrives';
    tries += 1;
    if (isCutShort) amal.end();
    return 'is lost';
  });
  for (const hours of [1, 2, 4, 8, 16, 24, 24]) {
    await amal.app.runAutoBackupIfDue();
    const before = tries;
    after(hours * HOUR - MINUTE);
    await amal.app.runAutoBackupIfDue();
    expect(tries, `${hours} hours`).toBe(before);
    after(MINUTE);
  }
  expect(tries).toBe(7);

  isCutShort = true;
  void amal.app.runAutoBackupIfDue();
  await amal.whenEnded();
  await amal.reopen();
  amal.setFate(() => 'arrives');
  after(DAY - MINUTE);
  await amal.app.runAutoBackupIfDue();
  expect(await paths()).toEqual([]);
  // A tap doesn't wait, and ends the waiting.
  await amal.app.backUpNow();
  expect(await paths()).toHaveLength(1);
  expect(await amal.app.readSyncState('auto_backup_failures')).toBeNull();
});

test('photos go along when wanted, and one that fails is told at the end', async () => {
  const { amal, chat, paths } = await amalWithMessages();
  const { app } = amal;
  await app.setBackupScope('media');
  for (const name of ['first', 'second'])
    await amal.sendFile(chat, new TextEncoder().encode(name));
  amal.setFate((url) =>
    /backups\/.*\/media\//.test(url) ? 'is lost' : 'arrives',
  );
  await expect(app.backUpNow()).rejects.toThrow('2');
  const [first = ''] = await paths();
  const { databaseUri } = await app.downloadAndDecryptBackup(first, null);
  const copy = await app.sqlite.openFileAsync(databaseUri);
  const key = "SELECT 1 FROM sync_state WHERE key = 'backup_media_key'";
  expect(await copy.getFirstAsync(key)).not.toBeNull();
  await copy.closeAsync();

  // Whoever leaves their Wi-Fi pays for no photo, unless they tap.
  amal.setFate((url) => {
    if (/backups\/.*\/media\//.test(url)) app.setNetwork('cellular');
    return 'arrives';
  });
  await app.removeSyncState('auto_backup_last_at');
  await app.runAutoBackupIfDue();
  expect((await app.cloudMediaSummary()).files).toBe(1);

  amal.setFate(() => 'arrives');
  const seen: string[] = [];
  const note = ({ stage, done, total }: BackupProgress) =>
    seen.push(`${stage} ${done}/${total}`);
  await Promise.all([app.backUpNow(note), app.backUpNow(note)]);
  // The second of two that are asked for begins when the first has ended.
  expect(seen).toEqual([
    ...['chats 0/1', 'chats 1/1', 'media 0/1', 'media 1/1'],
    ...['chats 0/1', 'chats 1/1', 'media 0/0'],
  ]);
  expect((await app.cloudMediaSummary()).files).toBe(2);
  const kept = await paths();
  expect(kept).toHaveLength(2);
  expect(kept).not.toContain(first);

  // A deleted photo leaves the backup, too, whatever else goes along by now.
  await app.setBackupScope('chats');
  const [photo] = (await amal.read(chat)).filter(
    ({ messageType }) => messageType === 'image',
  );
  await app.deleteMessageLocally(photo!.id);
  await app.backUpNow();
  expect((await app.cloudMediaSummary()).files).toBe(1);
});

test('no backup is made before the one on the server is answered for', async () => {
  const { amal, paths } = await amalWithMessages();
  await amal.app.backUpNow();
  const before = await paths();
  const next = await newChatPhone('next', {
    with: loadBackups,
    number: amal.number,
  });
  const { app } = next;
  await vi.waitUntil(app.hasMessages);
  await app.runAutoBackupIfDue();
  next.setFate((url) => (/object\/list/.test(url) ? 'is lost' : 'arrives'));
  await expect(app.backUpNow()).rejects.toThrow('Could not look for');
  next.setFate(() => 'arrives');
  await expect(app.backUpNow()).rejects.toThrow('Restore or skip it first');
  expect(await app.listCloudBackups()).toMatchObject(
    before.map((path) => ({ path })),
  );

  await app.answerRestoreOffer();
  const answer = next.holdAnswers(/ovuwbackup/);
  const leaving = app.backUpNow();
  await vi.waitUntil(() => answer.held() > 0);
  await app.supabase.auth.signOut({ scope: 'local' });
  answer.release();
  await expect(leaving).rejects.toThrow();
  expect(await app.lastAutoBackupAt()).toBeNull();
});
