import { batched } from '../utils/batched';
import { idChunksOf } from '../utils/chunksOf';
import { id, nullable, rowShape, text } from '../utils/rowShape';
import { answerOf } from './serverAnswer';
import { signedLinks } from './signedLinks';
import { onSignOut } from './signOutHooks';
import { onStatusesChanged } from './statusChanges';
import { supabase } from './supabase';

/** Links to the photos and videos of statuses. */
export const statusMedia = signedLinks('status-media');

/**
 * Where the photo of a status lies; null for one that has none, or is gone. Begun
 * anew with each change: what was asked for before says nothing of now.
 */
let photos = new Map<string, string | null>();
function forget(): void {
  photos = new Map();
}
onStatusesChanged(forget);
onSignOut(forget);

const photoRow = rowShape('picture of a status', {
  id,
  kind: text,
  media_path: nullable(text),
});

const findPhoto = batched(async (statusIds) => {
  const known = photos;
  const answers = await Promise.all(
    idChunksOf(statusIds).map((ids) =>
      supabase.from('statuses').select('id, media_path, kind').in('id', ids),
    ),
  );
  const found = new Map<string, string | null>(
    statusIds.map((statusId) => [statusId, null]),
  );
  for (const row of answers.flatMap((answer) =>
    photoRow.readAll(answerOf(answer)),
  ))
    if (row.kind === 'image') found.set(row.id, row.media_path);
  for (const [statusId, path] of found) known.set(statusId, path);
  return found;
});

/**
 * A link to the photo of a status; null for every other kind, and when it can't
 * be had. Never fails.
 */
export async function getStatusThumbnail(
  statusId: string,
): Promise<string | null> {
  if (id(statusId) === undefined) return null;
  const path = photos.has(statusId)
    ? photos.get(statusId)
    : await findPhoto(statusId);
  return path ? statusMedia.get(path) : null;
}
