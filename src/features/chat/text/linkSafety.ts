import { t } from '../../../i18n';

const MOST_LABELS = 6;

const parseUrl = (address: string): URL | null => {
  try {
    return new URL(address);
  } catch {
    return null;
  }
};

export const hostOf = (address: string): string =>
  parseUrl(address)?.hostname ?? '';

const isNumericHost = (host: string): boolean =>
  /^\d{1,3}(\.\d{1,3}){3}$/.test(host) || host.includes(':');

/** Why a link looks unsafe, in a sentence for the person; null when it doesn't. */
export function linkSafetyWarning(address: string): string | null {
  if (/^ovuwendral:\/\//i.test(address)) return null;
  const url = parseUrl(address);
  if (!url) return t('links', 'invalid');
  if (url.protocol !== 'https:') return t('links', 'notEncrypted');
  if (url.username || url.password) return t('links', 'hidesName');
  const host = url.hostname.toLowerCase();
  // The phone's parser leaves other scripts as they are, a browser's encodes them.
  if (host.includes('xn--') || /[^ -~]/.test(host))
    return t('links', 'otherScript');
  if (isNumericHost(host)) return t('links', 'numeric');
  if (host.split('.').length > MOST_LABELS) return t('links', 'tooLong');
  return null;
}

/**
 * Whether a page may be read without the person opening it. A message must not
 * make the phone call on the router or printer beside it.
 */
export function isPublicPage(address: string): boolean {
  const url = parseUrl(address);
  if (!url || !/^https?:$/.test(url.protocol)) return false;
  const host = url.hostname.toLowerCase().replace(/\.$/, '');
  return (
    !isNumericHost(host) &&
    host.includes('.') &&
    !/\.(?:local|localhost|localdomain|internal|intranet|lan|home|home\.arpa)$/.test(
      host,
    )
  );
}
