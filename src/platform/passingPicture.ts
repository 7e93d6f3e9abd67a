import { digest } from './digest';
import { files } from './files';
import type { PassingPicture } from './passingPicture.types';

export const passingPicture: PassingPicture = {
  async openAsync(url) {
    const uri = `${files.cacheFolder}picture-${digest.randomUUID()}`;
    try {
      const { status } = await files.downloadAsync(url, uri);
      if (status === 200) return uri;
      throw new Error(`No picture: ${status}`);
    } catch (error) {
      await files.removeAsync(uri);
      throw error;
    }
  },
  close: (address) => void files.removeAsync(address).catch(() => undefined),
};
