import { buildInfo } from '../../../../platform/buildInfo';
import { updateService } from '../../../../platform/updateService';

export const IS_PLAY_BUILD = updateService.channel === 'production';

/** The first version of the application that may read the photo library. */
const PHOTO_ACCESS_FROM = { preview: '1.1.6', play: '1.2.1' };

/** What isn't a number counts as 0, and so does a part that is missing. */
export function versionAtLeast(version: string, minimum: string): boolean {
  const numbers = (text: string) =>
    text.split('.').map((part) => Number(part) || 0);
  const [has, needs] = [numbers(version), numbers(minimum)];
  for (let at = 0; at < Math.max(has.length, needs.length); at++) {
    const difference = (has[at] ?? 0) - (needs[at] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  return true;
}

/** Stores hear beforehand from which version on the library is read. */
export const buildHasPhotoAccess = (): boolean =>
  versionAtLeast(
    buildInfo.version ?? '0',
    IS_PLAY_BUILD ? PHOTO_ACCESS_FROM.play : PHOTO_ACCESS_FROM.preview,
  );
