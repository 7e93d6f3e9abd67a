import { files } from './files';
import type { GivenFile, HandOver } from './handOver.types';

/** Never opened as a page: it would run as this application. */
async function download({ uri, name }: GivenFile): Promise<void> {
  const link = document.createElement('a');
  link.href = await files.viewAddressAsync(uri);
  link.download = name;
  link.click();
}

export const handOver: HandOver = {
  toGalleryAsync: download,
  openAsync: download,
  async shareAsync(file) {
    await download(file);
    return true;
  },
};
