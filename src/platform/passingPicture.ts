import type { PassingPicture } from './passingPicture.types';

export const passingPicture: PassingPicture = {
  openAsync: (url) => Promise.resolve(url),
  close: () => undefined,
};
