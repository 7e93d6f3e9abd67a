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
  if (!url) return 'This link address is not valid.';
  if (url.protocol !== 'https:')
    return 'This link does not use an encrypted HTTPS connection.';
  if (url.username || url.password)
    return 'This link hides a username or password before the website address.';
  const host = url.hostname.toLowerCase();
  // The phone's parser leaves other scripts as they are, a browser's encodes them.
  if (host.includes('xn--') || /[^ -~]/.test(host))
    return 'This website uses an internationalized address that may imitate another name.';
  if (isNumericHost(host))
    return 'This link opens a numeric network address instead of a normal website name.';
  if (host.split('.').length > MOST_LABELS)
    return 'This link uses an unusually long website address. Check it carefully.';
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
