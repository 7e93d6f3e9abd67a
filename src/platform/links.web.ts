import type { Links } from './links.types';

export const links: Links = {
  async openAsync(url) {
    // A browser knows no application for our scheme: the page itself is it. More
    // slashes in front would name another site.
    const [, ownPath] = /^ovuwendral:\/\/[/\\]*(.*)/i.exec(url) ?? [];
    if (ownPath !== undefined)
      window.location.assign(`${window.location.origin}/${ownPath}`);
    else window.open(url, '_blank', 'noopener');
  },
};
