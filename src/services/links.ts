import { links } from '../platform/links';

/** A setting of the build. */
export const WEBSITE = process.env.EXPO_PUBLIC_WEBSITE ?? 'https://wendral.app';

export const OVU_TERMS = `${WEBSITE}/terms-of-use`;
export const OVU_PRIVACY = `${WEBSITE}/privacy-policy`;
export const DOWNLOAD_LINK = `${WEBSITE}/download`;

/** What the system can't open has no effect. */
export function openOvuLink(link: string): void {
  links.openAsync(link).catch(() => undefined);
}
