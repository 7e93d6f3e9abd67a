import { backendAddress } from '../platform/backendAddress';
import { LOCAL_KEY } from '../platform/backendAddress.types';
import { links } from '../platform/links';

/** The local server has a small page in place of each. */
const local =
  backendAddress.key === LOCAL_KEY ? `${backendAddress.url}/pages` : null;

/**
 * Settings of the build. What leads to an address that isn't set is left out: a
 * guessed one may belong to anybody.
 */
export const WEBSITE =
  process.env.EXPO_PUBLIC_WEBSITE?.replace(/\/+$/, '') || local;
const onWebsite = (path: string) => WEBSITE && `${WEBSITE}/${path}`;

export const OVU_TERMS = onWebsite('terms-of-use');
export const OVU_PRIVACY = onWebsite('privacy-policy');
export const DOWNLOAD_LINK = onWebsite('download');
export const OVU_PLAY_STORE =
  process.env.EXPO_PUBLIC_PLAY_STORE || (local && `${local}/store`);
export const OVU_INSTAGRAM =
  process.env.EXPO_PUBLIC_INSTAGRAM || (local && `${local}/wendral.app`);
export const OVU_FACEBOOK =
  process.env.EXPO_PUBLIC_FACEBOOK || (local && `${local}/facebook`);

/** As the address of its page ends. */
export const INSTAGRAM_HANDLE = `@${OVU_INSTAGRAM?.match(/([^/?#]+)\/?([?#].*)?$/)?.[1] ?? ''}`;

/** What isn't set, or what the system can't open, has no effect. */
export function openOvuLink(link: string | null): void {
  if (link) links.openAsync(link).catch(() => undefined);
}
