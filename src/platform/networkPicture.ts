import { Image } from 'expo-image';

import { passingPicture } from './passingPicture';

async function findKept(name: string): Promise<string | null> {
  const path = await Image.getCachePathAsync(name);
  return path === null ? null : `file://${path}`;
}

/**
 * A picture of the network as a file of the cache, which can be looked at before
 * anybody draws it. `name`: stays the same when its address changes.
 */
export async function fetchPicture(url: string, name = url): Promise<string> {
  const kept = await findKept(name);
  if (kept !== null) return kept;
  const arriving = await passingPicture.openAsync(url);
  try {
    await Image.writeToCacheAsync(arriving, name);
  } finally {
    passingPicture.close(arriving);
  }
  const found = await findKept(name);
  if (found === null) throw new Error('There was no room for a picture');
  return found;
}
