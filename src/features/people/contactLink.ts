import { USERNAME_PATTERN } from '../../services/signInRules';

const ADDRESS = 'ovuwendral://add-contact';
const MAX_TEXT = 40;

type Card = {
  /** How the link travels. */
  via?: 'nfc';
  name?: string;
  bio?: string | null;
  avatarUrl?: string | null;
};

/** Half an emoji at the end can't be encoded. */
const cut = (text: string) =>
  text.slice(0, MAX_TEXT).replace(/[\ud800-\udbff]$/, '');

/** The link by which others add this person: in codes, taps and shared texts. */
export function contactQrPayload(
  username: string,
  { via, name, bio, avatarUrl }: Card = {},
): string {
  const [about = ''] = (bio ?? '').split(/\r?\n/);
  const parameters: [string, string | undefined][] = [
    ['u', username],
    ['via', via],
    ['n', cut(name ?? '')],
    ['b', cut(about.trim())],
    ['a', avatarUrl?.startsWith('https://') ? avatarUrl : undefined],
  ];
  const query = parameters
    .filter(([, value]) => value)
    .map(([key, value]) => `${key}=${encodeURIComponent(value ?? '')}`);
  return `${ADDRESS}?${query.join('&')}`;
}

/** The username in a scanned or received text, whichever address carries it. */
export function parseContactQr(text: string): string | null {
  if (!text.includes('add-contact')) return null;
  const value = /[?&]u=([^&#]+)/.exec(text)?.[1];
  if (value === undefined) return null;
  try {
    const username = decodeURIComponent(value).trim();
    return USERNAME_PATTERN.test(username) ? username : null;
  } catch {
    return null;
  }
}

/** What a link calls its owner, before anybody was asked about them. */
export function nameInContactLink(text: string): string | null {
  let name = '';
  const [, ...query] = text.split('?');
  for (const parameter of query.join('?').split('&')) {
    const [key, value = ''] = parameter.split('=');
    if (key !== 'n') continue;
    try {
      name = decodeURIComponent(value.replace(/\+/g, ' '));
    } catch {
      // One that is broken says nothing.
    }
  }
  return cut(name) || null;
}
