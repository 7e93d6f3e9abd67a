import type { Page } from 'playwright-core';

import { encryptedPhone, type EncryptedPhone } from '../test/encryptedPhone';
import { clientOf } from './clientOf';

type Writer = EncryptedPhone & { chat: string };

/** Somebody who has begun to write with the phone's owner. */
async function meet(name: string, owner: string): Promise<Writer> {
  const writer = await encryptedPhone(name);
  await writer.ensureDeviceRegistered();
  await writer.call('complete_profile_setup', {
    new_username: `${name}.${writer.userId.slice(0, 8)}`,
    new_display_name: name,
  });
  const chat = String(
    await writer.call('create_direct_conversation', { other_user: owner }),
  );
  await writer.learnChat(chat);
  await writer.maybeEncryptNewConversation(chat);
  await writer.send(chat, 'Hello');
  return { ...writer, chat };
}

/** As a phone does: otherwise the server tells the owner's only a few seconds later. */
async function write(writer: Writer, text: string): Promise<void> {
  const { id } = await writer.write(writer.chat, text);
  await writer.supabase.functions.invoke('push-notify', {
    body: { kind: 'message', messageId: id },
  });
}

/**
 * People who write to the owner of this phone, one after another, in even steps.
 * Each has a chat of their own.
 */
export async function manyWriters(page: Page, count: number) {
  const { id } = await clientOf(page);
  const writers: Writer[] = [];
  while (writers.length < count)
    writers.push(await meet(`writer${writers.length}`, id));

  return {
    /** Returns what ends it, and tells how many messages the server took a second. */
    start(messagesASecond: number): () => Promise<number> {
      const since = performance.now();
      const seconds = () => (performance.now() - since) / 1_000;
      const sent: Promise<void>[] = [];
      const timer = setInterval(() => {
        while (sent.length < seconds() * messagesASecond) {
          const writer = writers[sent.length % count]!;
          sent.push(write(writer, `Message ${sent.length}`));
        }
      }, 5);
      return async () => {
        clearInterval(timer);
        await Promise.all(sent);
        return sent.length / seconds();
      };
    },
  };
}
