import { File } from 'expo-file-system';
import { startActivityAsync } from 'expo-intent-launcher';
import { saveToLibraryAsync } from 'expo-media-library/legacy';
import { isAvailableAsync, shareAsync } from 'expo-sharing';

import { files } from './files';
import type { GivenFile, HandOver } from './handOver.types';

const FOLDER = `${files.cacheFolder}given/`;
const MAY_READ = 1;

/**
 * The file under its own name, which other applications show. It stays until the
 * next one is given: nothing tells when they have read it.
 */
async function named({ uri, name }: GivenFile): Promise<string> {
  if (uri.endsWith(`/${name}`)) return uri;
  try {
    const copy = FOLDER + encodeURIComponent(name);
    await files.removeAsync(FOLDER);
    await files.copyAsync(uri, copy);
    return copy;
  } catch {
    // A name may be too long for the disk.
    return uri;
  }
}

export const handOver: HandOver = {
  toGalleryAsync: ({ uri }) => saveToLibraryAsync(uri),
  async shareAsync(file, title) {
    if (!(await isAvailableAsync())) return false;
    await shareAsync(await named(file), {
      mimeType: file.mimeType,
      dialogTitle: title,
      UTI: 'public.item',
    });
    return true;
  },
  async openAsync(file) {
    const { contentUri } = new File(await named(file));
    await startActivityAsync('android.intent.action.VIEW', {
      data: contentUri,
      type: file.mimeType,
      flags: MAY_READ,
    });
  },
};
