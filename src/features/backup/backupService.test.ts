/*
 * Plays whole lives of a backup between phones: sealed and uploaded on one, then listed, opened or
 * refused on another of the same account or a stranger's. Phones that sign in with the same number
 * share the server's folder but keep their own keys and files. The fate given to a phone's
 * requests counts downloads, loses or doubles a request, or signs the person out in the middle of
 * one. Replacing the fate also ends the counting of downloads.
 */
import { expect, test, vi } from 'vitest';

import { newPhone } from '../../../test/phone';
import { newNumber, signIn } from '../../../test/signIn';

const PASSPHRASE = 'the harbour at night';

/**
 * Starts a fresh phone and signs the number in. The modules are imported inside the start, so that
 * two phones in one test don't share a store or a vault key.
 */
async function phoneOf(number: string) {
  const phone = newPhone('phone');
  const app = await phone.start(async () => ({
    ...(await import('./backupService')),
    ...(await import('../../crypto/localKeyVault')),
    ...(await import('../../database/dao/syncStateDao')),
    ...(await import('../../platform/files')),
    ...(await import('../../platform/secureStore')),
    ...(await import('../../services/authStore')),
    ...(await import('../../services/backupFolder')),
    ...(await import('../../services/signedInUser')),
    ...(await import('../../services/supabase')),
    ...(await import('../../startup/localAccount')),
  }));
  await app.useAuthStore.getState().initialize();
  const userId = await signIn(app.supabase, number);
  // The app's own store learns of the sign-in a little later, and the local account needs it.
  await vi.waitFor(() => expect(app.signedInUserId()).toBe(userId));
  await app.prepareLocalAccount(userId);
  const bucket = app.supabase.storage.from('encrypted-backups');
  let fetched = 0;
  phone.setFate((url) => {
    // Counts fetches of backups through signed links; the plain download in replace below leaves
    // the number as it is.
    if (/\/object\/sign\/.*\.ovuwbackup\?token/.test(url)) fetched += 1;
    return 'arrives';
  });
  return {
    ...app,
    userId,
    bucket,
    setFate: phone.setFate,
    downloads: () => fetched,
    left: () => app.files.listAsync(app.BACKUP_FOLDER),
    async replace(path: string, change: (text: string) => string) {
      const { data } = await bucket.download(path);
      const text = change((await data?.text()) ?? '');
      await bucket.remove([path]);
      const contentType = 'application/octet-stream';
      const { error } = await bucket.upload(path, text, { contentType });
      expect(error).toBeNull();
    },
  };
}

test('a new phone opens the backup with the recovery code, and goes on with it', async () => {
  const number = newNumber();
  const lost = await phoneOf(number);
  await lost.sealLocalKey('chat', 1, new Uint8Array(32));
  await lost.writeSyncState('note', 'Ahlan');
  expect(await lost.getRecoveryCode()).toBeNull();
  expect(await lost.shouldRemindRecoveryCode()).toBe(false);

  // Two first backups at once must settle on one recovery key: both paths name the same key id,
  // and a single rk- object lies in the folder.
  const [first, backup] = await Promise.all([
    lost.uploadEncryptedBackup(null),
    lost.uploadEncryptedBackup(null),
  ]);
  const keyId = /\.([0-9a-f]{16})\.rk\.ovuwbackup$/;
  expect(keyId.exec(backup.path)?.[1]).toBe(keyId.exec(first.path)?.[1]);
  const { data: stored } = await lost.bucket.list(lost.userId);
  expect(stored?.filter(({ name }) => name.startsWith('rk-'))).toHaveLength(1);
  expect(await lost.left()).toEqual([]);
  expect(await lost.canOpenWithoutSecret(backup)).toBe(true);
  const code = (await lost.getRecoveryCode()) ?? '';
  expect(code).toMatch(/^([0-9A-HJKMNP-TV-Z]{4}-){5}[0-9A-HJKMNP-TV-Z]{4}$/);

  // Never reminded reads as time 0, so the three days are long over and the reminder is due at
  // once. Noting it starts them anew.
  expect(await lost.shouldRemindRecoveryCode()).toBe(true);
  await lost.noteRecoveryCodeReminder();
  expect(await lost.shouldRemindRecoveryCode()).toBe(false);
  await lost.markRecoveryCodeSeen();
  expect(await lost.isRecoveryCodeUnseen()).toBe(false);

  const found = await phoneOf(number);
  const [newest] = await found.listCloudBackups();
  expect(newest).toMatchObject({ kind: 'recovery', automatic: true });
  expect(newest?.size).toBe(backup.size);
  expect(await found.canOpenWithoutSecret(backup)).toBe(false);
  const open = (secret: string | null) =>
    found.downloadAndDecryptBackup(backup.path, secret);
  await expect(open(null)).rejects.toThrow('Type the recovery code');
  // One letter short counts as no code at all, hence the same message as for null.
  await expect(open(code.slice(1))).rejects.toThrow('Type the recovery code');
  // Still a complete code, so it gets past the length check and is refused by the key itself.
  const other = code.replace(/^./, (letter) => (letter === 'A' ? 'B' : 'A'));
  await expect(open(other)).rejects.toThrow('Incorrect recovery code.');
  // The path names the key, so three failed tries have cost no download.
  expect(found.downloads()).toBe(0);

  // The code's alphabet has no I, L, O or U, so o, l and u can be read back as 0, 1 and V without
  // doubt.
  const asTyped = code
    .toLowerCase()
    .replace(/-/g, ' ')
    .replace(/0/g, 'o')
    .replace(/1/g, 'l')
    .replace(/v/g, 'u');
  expect(found.isCompleteRecoveryCode(asTyped)).toBe(true);
  const opened = await open(asTyped);
  const vaultKey = (await lost.exportVaultKey()) ?? '';
  expect(Buffer.from(opened.vaultKey ?? []).toString('base64url')).toBe(
    vaultKey,
  );
  // Opening hands over the old phone's vault key beside the database; it doesn't replace the new
  // phone's own.
  expect(await found.exportVaultKey()).not.toBe(vaultKey);
  const database = await found.files.readBytesAsync(opened.databaseUri);
  expect(Buffer.from(database).includes('Ahlan')).toBe(true);

  // Opening has saved the recovery key here, so the next backup is sealed with it and the old
  // phone can open that one too.
  expect(await found.getRecoveryCode()).toBe(code);
  const next = await found.uploadEncryptedBackup(null);
  expect(await lost.canOpenWithoutSecret(next)).toBe(true);

  // The path begins with another account's id, which is refused before the server is asked.
  const somebody = await phoneOf(newNumber());
  for (const job of [
    somebody.downloadAndDecryptBackup(next.path, code),
    somebody.deleteCloudBackup(next.path),
  ])
    await expect(job).rejects.toThrow('does not belong to this account');
});

test('a fetched backup waits for the right passphrase, a damaged one goes', async () => {
  const amal = await phoneOf(newNumber());
  await amal.sealLocalKey('chat', 1, new Uint8Array(32));
  // Eleven characters, one below the shortest allowed.
  await expect(amal.uploadEncryptedBackup('elevenchars')).rejects.toThrow(
    '12 characters',
  );
  const { path, kind } = await amal.uploadEncryptedBackup(PASSPHRASE);
  expect(kind).toBe('passphrase');
  const open = (secret: string | null) =>
    amal.downloadAndDecryptBackup(path, secret);
  await expect(open(null)).rejects.toThrow('made with a passphrase');
  // Both are long enough to be tried on the file. The first try fetches it, and the later ones
  // find it in the folder, which makes one download for four tries.
  for (const wrong of ['the harbour by night', 'The harbour at night'])
    await expect(open(wrong)).rejects.toThrow('Incorrect passphrase');
  await open(PASSPHRASE);
  await open(PASSPHRASE);
  expect(amal.downloads()).toBe(1);
  // Seven hours on, the fetched file and the opened databases count as left behind. The removal
  // that runs with each opening had spared the fetched file until now.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 7 * 3_600_000);
  await amal.removeLeftBackups();
  vi.restoreAllMocks();
  expect(await amal.left()).toEqual([]);

  // Puts four letters in front of the ciphertext and leaves the JSON readable, so the fault is
  // damage and not a wrong passphrase.
  await amal.replace(path, (text) => text.replace('ciphertext":"', '$&AAAA'));
  await expect(open(PASSPHRASE)).rejects.toThrow(amal.DamagedBackupError);
  // A damaged file is removed from the phone, so the second try fetches again: 1 + 2 = 3
  // downloads.
  await expect(open(PASSPHRASE)).rejects.toThrow(amal.DamagedBackupError);
  expect(amal.downloads()).toBe(3);

  // Their key lies beside them: anybody at the server could have made them.
  const old = `${amal.userId}/2024-01-01T00-00-00-000Z.auto.ovuwbackup`;
  const contentType = 'application/octet-stream';
  for (const name of [old, `${amal.userId}/backup-key.txt`])
    await amal.bucket.upload(name, 'x', { contentType });
  const kinds = async () =>
    (await amal.listCloudBackups()).map((backup) => backup.kind);
  // Order follows the time of upload, not the date in the name, so the one from 2024 comes first.
  // The key file lacks the ending and isn't listed.
  expect(await kinds()).toEqual(['account', 'passphrase']);
  await expect(amal.downloadAndDecryptBackup(old, null)).rejects.toThrow();
  // The old backup and the key file go; the one with a passphrase stays until it is deleted by its
  // path.
  expect(await amal.retireServerReadableBackups()).toBe(2);
  expect(await amal.retireServerReadableBackups()).toBe(0);
  await amal.deleteCloudBackup(path);
  expect(await kinds()).toEqual([]);
});

test('no backup is made with a code that nobody will see', async () => {
  const amal = await phoneOf(newNumber());
  const { getItemAsync } = amal.secureStore;
  const read = vi.spyOn(amal.secureStore, 'getItemAsync');
  read.mockImplementation((key) =>
    key.startsWith('ovu_backup')
      ? Promise.reject(new Error('The key store is locked'))
      : getItemAsync(key),
  );
  await expect(amal.uploadEncryptedBackup(null)).rejects.toThrow('locked');
  read.mockRestore();

  // The key's record must reach the server before a backup is made: when it is lost, neither a
  // code on the phone nor an object in the folder remains.
  amal.setFate((url) => (url.includes('/rk-') ? 'is lost' : 'arrives'));
  await expect(amal.uploadEncryptedBackup(null)).rejects.toThrow(
    'The backup key could not be saved: Could not reach the server.',
  );
  expect(await amal.getRecoveryCode()).toBeNull();
  expect((await amal.bucket.list(amal.userId)).data).toEqual([]);

  // What arrived twice is there once, and counts.
  amal.setFate((url, init) =>
    init?.method === 'POST' && /\/object\/encrypted-backups\//.test(url)
      ? 'goes out twice'
      : 'arrives',
  );
  await amal.uploadEncryptedBackup(null);
  expect(await amal.listCloudBackups()).toHaveLength(1);
});

test('who signs out meanwhile leaves neither a code nor readable chats', async () => {
  const number = newNumber();
  const amal = await phoneOf(number);
  // The session ends as the matching request leaves, yet the request still arrives, so the work
  // goes on for somebody who is no longer signed in.
  const signOutAt = (phone: typeof amal, path: RegExp) =>
    phone.setFate((url) => {
      if (path.test(url)) phone.useAuthStore.setState({ session: null });
      return 'arrives';
    });
  const secretsOf = ({ secureStore }: typeof amal) =>
    Promise.all(
      ['ovu_backup_recovery', 'ovu_backup_code_unseen'].map((item) =>
        secureStore.getItemAsync(item),
      ),
    );
  // Kept to sign the same phone in again below.
  const { session } = amal.useAuthStore.getState();
  signOutAt(amal, /\/rk-/);
  await expect(amal.uploadEncryptedBackup(null)).rejects.toThrow('Signed out');
  expect(await secretsOf(amal)).toEqual([null, null]);

  amal.setFate(() => 'arrives');
  amal.useAuthStore.setState({ session });
  const { path } = await amal.uploadEncryptedBackup(null);
  const code = await amal.getRecoveryCode();
  const next = await phoneOf(number);
  // Signs out while the backup is being fetched. The check after opening then fails before the
  // recovery key is saved.
  signOutAt(next, /\.ovuwbackup\?token/);
  await expect(next.downloadAndDecryptBackup(path, code)).rejects.toThrow(
    'Signed out',
  );
  expect(await secretsOf(next)).toEqual([null, null]);
  // The opened database is gone again; what stays is the sealed file, under the name it has on the
  // server.
  expect(await next.left()).toEqual([path.split('/')[1]]);
});
