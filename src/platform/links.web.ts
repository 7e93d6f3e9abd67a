import type { Links } from './links.types';

/** Of a place, where browsers have no application for it. */
function mapOf(url: string): string | null {
  const [, lat, lng] = /^geo:([\d.e-]+),([\d.e-]+)/.exec(url) ?? [];
  return lat && lng
    ? `https://www.openstreetmap.org/?mlat=${lat}&mlon=${lng}#map=16/${lat}/${lng}`
    : null;
}

export const links: Links = {
  async openAsync(url) {
    // A browser knows no application for our scheme: the page itself is it. More
    // slashes in front would name another site.
    const [, ownPath] = /^ovuwendral:\/\/[/\\]*(.*)/i.exec(url) ?? [];
    if (ownPath !== undefined)
      window.location.assign(`${window.location.origin}/${ownPath}`);
    else window.open(mapOf(url) ?? url, '_blank', 'noopener');
  },
  canOpenAsync: async () => true,
};
