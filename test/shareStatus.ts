import { randomUUID } from 'node:crypto';

import { done, type Person } from './people';

type Shared = {
  kind: 'text' | 'image' | 'video';
  content?: string;
  file?: Buffer;
  overlays?: unknown[];
};

/** With all contacts. Returns the status's id. */
export async function shareStatus(
  { id, client }: Pick<Person, 'id' | 'client'>,
  { kind, content = '', file = Buffer.from('A file'), overlays }: Shared,
): Promise<string> {
  const status = randomUUID();
  const isVideo = kind === 'video';
  const path =
    kind === 'text' ? null : `${id}/${randomUUID()}.${isVideo ? 'mp4' : 'jpg'}`;
  if (path) {
    const contentType = isVideo ? 'video/mp4' : 'image/jpeg';
    const { error } = await client.storage
      .from('status-media')
      .upload(path, file, { contentType });
    if (error) throw error;
  }
  await done(
    client.rpc('post_status', {
      status,
      kind,
      content,
      media_path: path,
      audience: 'everyone',
      overlays,
    }),
  );
  return status;
}
