import { randomUUID } from 'node:crypto';

import type { Page } from 'playwright-core';

import { done, keepContact, type Person, signUp } from '../../test/people';
import { clientOf } from '../clientOf';
import { button } from '../talk';

/** Somebody whose statuses this phone's owner sees. */
export async function friendOf(page: Page, name: string): Promise<Person> {
  const friend = await signUp(name);
  const owner = await clientOf(page);
  await keepContact(owner, friend);
  await keepContact(friend, owner);
  return friend;
}

type Shared = {
  kind: 'text' | 'image' | 'video';
  content?: string;
  file?: Buffer;
};

/** Returns the status's id. */
export async function share(
  { id, client }: Person,
  { kind, content = '', file }: Shared,
): Promise<string> {
  const status = randomUUID();
  const path = `${id}/${randomUUID()}.${kind === 'video' ? 'mp4' : 'jpg'}`;
  if (file) {
    const { error } = await client.storage
      .from('status-media')
      .upload(path, file, {
        contentType: kind === 'video' ? 'video/mp4' : 'image/jpeg',
      });
    if (error) throw error;
  }
  await done(
    client.rpc('post_status', {
      status,
      kind,
      content,
      media_path: kind === 'text' ? null : path,
      audience: 'everyone',
    }),
  );
  return status;
}

export const rowOf = (page: Page, name: string) =>
  button(page, `View ${name}'s status`);
