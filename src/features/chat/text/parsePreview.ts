import { hostOf, isPublicPage } from './linkSafety';

export type LinkPreview = {
  /** Where the page was finally read. */
  url: string;
  title: string;
  description: string | null;
  /** Always https. */
  imageUrl: string | null;
  siteName: string;
};

const LONGEST_TITLE = 200;
const LONGEST_DESCRIPTION = 300;

// The limits keep a page of unclosed tags from holding up the phone.
const TITLE = /<title\b[^>]{0,500}>([^<]{0,5000})<\/title/i;
const ATTRIBUTE =
  /[\s/]*([^\s"'<>/=]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+)))?/y;

/** What a page says about itself, or null when it has no title. */
export function parsePreview(
  page: string,
  pageUrl: string,
): LinkPreview | null {
  const meta = metaValues(page);
  const first = (...keys: string[]) =>
    keys.map((key) => meta.get(key)).find(Boolean);

  const title =
    first('og:title', 'twitter:title') ?? decode(TITLE.exec(page)?.[1] ?? '');
  if (!title) return null;
  const description = first(
    'og:description',
    'twitter:description',
    'description',
  );
  return {
    url: pageUrl,
    title: cut(title, LONGEST_TITLE),
    description: description ? cut(description, LONGEST_DESCRIPTION) : null,
    imageUrl: pictureAddress(
      first('og:image', 'twitter:image', 'og:image:url'),
      pageUrl,
    ),
    siteName:
      first('og:site_name') ??
      (hostOf(pageUrl).replace(/^www\./, '') || pageUrl),
  };
}

/** The first text that the page gives for each name. */
function metaValues(page: string): Map<string, string> {
  const values = new Map<string, string>();
  for (const tag of page.matchAll(/<meta(?=[\s/])/gi)) {
    const attributes = attributesAt(page, tag.index + tag[0].length);
    const content = decode(attributes.get('content') ?? '');
    if (!content) continue;
    for (const name of ['property', 'name']) {
      const key = attributes.get(name)?.trim().toLowerCase();
      if (key && !values.has(key)) values.set(key, content);
    }
  }
  return values;
}

/** Read one by one, since a quoted value may hold any sign but its own quote. */
function attributesAt(page: string, start: number): Map<string, string> {
  const attributes = new Map<string, string>();
  ATTRIBUTE.lastIndex = start;
  for (let match = ATTRIBUTE.exec(page); match; match = ATTRIBUTE.exec(page)) {
    const [, name = '', double, single, bare] = match;
    attributes.set(name.toLowerCase(), double ?? single ?? bare ?? '');
  }
  return attributes;
}

const ENTITIES: Record<string, string> = {
  quot: '"',
  apos: "'",
  lt: '<',
  gt: '>',
};

/** Pages often encode twice, so "&amp;" goes first. */
const decode = (text: string): string =>
  text
    .replace(/&amp;/g, '&')
    .replace(
      /&(?:(quot|apos|lt|gt)|#(\d{1,7})|#x([\da-f]{1,6}));/gi,
      (entity, name?: string, decimal?: string, hex?: string) => {
        if (name) return ENTITIES[name.toLowerCase()] ?? entity;
        const code = decimal ? Number(decimal) : parseInt(hex ?? '', 16);
        return code <= 0x10ffff ? String.fromCodePoint(code) : entity;
      },
    )
    .replace(/\s+/g, ' ')
    .trim();

/** Never through the middle of an emoji. */
const cut = (text: string, length: number): string =>
  text.slice(0, length).replace(/[\ud800-\udbff]$/, '');

function pictureAddress(
  picture: string | undefined,
  pageUrl: string,
): string | null {
  if (!picture) return null;
  try {
    const { href, protocol } = new URL(picture, pageUrl);
    return protocol === 'https:' && isPublicPage(href) ? href : null;
  } catch {
    return null;
  }
}
