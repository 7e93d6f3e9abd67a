// Whom the programs on this machine answer: its own pages, and programs that are
// no browser. In the browser of the person who sits here, any page of the
// internet reaches them too.

const here = new Set(['127.0.0.1', 'localhost', '[::1]']);

const isHere = (address) =>
  URL.canParse(address) && here.has(new URL(address).hostname);

/**
 * A page elsewhere can lend its name to this machine, but no number. Only for
 * 0.0.0.0 browsers don't say where a request comes from.
 */
const plainAddress = /^(localhost|(?!0)[\d.]+|\[::1\])(:\d+)?$/i;

export function isWelcome({ host = '', origin, referer, ...headers }) {
  if (!plainAddress.test(host)) return false;
  // Android's emulator has a number of its own for this machine.
  if (origin) return isHere(origin) || origin === `http://${host}`;
  // Pictures, frames and links name no origin. What fills a window of its own is
  // seen by nobody but the person before it.
  return (
    headers['sec-fetch-site'] !== 'cross-site' ||
    headers['sec-fetch-dest'] === 'document' ||
    isHere(referer)
  );
}
