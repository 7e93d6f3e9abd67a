import { expect, test, vi } from 'vitest';

import {
  encryptedGroup,
  encryptedPhone,
  secretsOf,
  serverDump,
} from '../../test/encryptedPhone';
import { ENCRYPTED_PLACEHOLDER } from './placeholders';

test('two people read each other on three devices, and nobody else does', async () => {
  const amal = await encryptedPhone('amal');
  const omar = await encryptedPhone('omar');
  await Promise.all([amal, omar].map((one) => one.ensureDeviceRegistered()));

  // A chat becomes encrypted by itself.
  const chat = String(
    await amal.call('create_direct_conversation', { other_user: omar.userId }),
  );
  await amal.learnChat(chat);
  await amal.maybeEncryptNewConversation(chat);
  expect(await omar.learnChat(chat)).toMatchObject({
    encryption_version: 1,
    current_epoch: 1,
  });

  // What one device seals, the other opens.
  expect(await amal.send(chat, 'The boat leaves at seven')).toBe(1);
  expect(await omar.send(chat, 'I will be at the harbour')).toBe(1);
  const both = ['The boat leaves at seven', 'I will be at the harbour'];
  await vi.waitFor(async () => expect(await omar.texts(chat)).toEqual(both));
  expect(await amal.texts(chat)).toEqual(both);

  // A device that joins later asks for the key and gets it.
  const tablet = await encryptedPhone('tablet', { linkedTo: omar });
  const repaint = vi.fn();
  tablet.onChatsChanged(repaint);
  expect(await tablet.texts(chat)).toEqual([
    ENCRYPTED_PLACEHOLDER,
    ENCRYPTED_PLACEHOLDER,
  ]);
  await vi.waitFor(() => expect(repaint).toHaveBeenCalledWith([chat]));
  await vi.waitFor(async () => expect(await tablet.texts(chat)).toEqual(both));

  // Amal is told of it.
  const page = { limit: 5, before: null };
  expect(await amal.readSecurityNotices(chat, page)).toMatchObject([
    { kind: 'new_device', userId: omar.userId },
  ]);

  // Files go up sealed.
  const { files } = amal;
  const photo = `${files.documentsFolder}photo.jpg`;
  const sealed = `${files.cacheFolder}sealed`;
  await files.writeAsync(photo, 'The harbour at seven'.repeat(1_000));
  const nonce = await amal.encryptChunkedFile(photo, sealed, chat, 1, 4_096);
  const path = `${amal.userId}/${chat}/photo`;
  const upload = await amal.supabase.storage
    .from('chat-media')
    .upload(path, await files.readBytesAsync(sealed));
  expect(upload.error).toBeNull();
  const stored = await omar.supabase.storage.from('chat-media').download(path);
  const received = new Uint8Array(await stored.data!.arrayBuffer());
  const opened = await omar.decryptChunkedBytes(
    received,
    chat,
    1,
    nonce,
    4_096,
  );
  expect(new TextDecoder().decode(opened!)).toMatch(
    /^(The harbour at seven)+$/,
  );

  // Whoever leaves never gets the key of the next text.
  const group = await encryptedGroup(amal, omar);
  expect(await omar.send(group, 'Count me out')).toBe(1);
  await omar.call('leave_conversation', { target_conversation: group });
  const departure = (await amal.messages(group)).at(-1)!;
  await amal.SessionKeyService.noteMemberLeft(group, departure.created_at);
  expect(await amal.send(group, 'Omar must not read this')).toBe(2);
  expect(await amal.send(group, 'Nor this')).toBe(2);
  for (const leaver of [omar, tablet]) {
    await leaver.SessionKeyService.resolveLockedConversations();
    expect(await leaver.SessionKeyService.getSessionKey(group, 2)).toBeNull();
  }

  // The server has all of it, and can read nothing.
  const dump = await serverDump();
  const texts = [...both, 'Count me out', 'Omar must', 'Nor this', 'harbour'];
  expect(dump).toContain(chat);
  expect(texts.filter((text) => dump.includes(text))).toEqual([]);
  expect(Buffer.from(received).includes('harbour')).toBe(false);
  for (const phone of [amal, omar, tablet]) {
    const secrets = await secretsOf(phone);
    expect(secrets.length).toBeGreaterThan(9);
    expect(secrets.filter((secret) => dump.includes(secret))).toEqual([]);
  }
});
