import { addressOf, releaseAddress } from './blobAddresses.web';
import type { PassingPicture } from './passingPicture.types';

/** What a page draws by its own address stays in the browser's cache. */
export const passingPicture: PassingPicture = {
  async openAsync(url) {
    const answer = await fetch(url, { cache: 'no-store' });
    if (!answer.ok) throw new Error(`No picture: ${answer.status}`);
    return addressOf(await answer.blob());
  },
  close: releaseAddress,
};
