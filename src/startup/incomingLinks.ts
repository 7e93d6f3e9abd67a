import {
  accountInSlot,
  ACTIVE_SLOT,
  setPendingAccountAction,
} from '../services/accountSlots';
import { isRestarted } from '../services/restartApp';
import { handleTestUpdatesLink, isTestUpdatesPath } from '../services/updates';

/**
 * What people hand to others, the ways to their chat, contact and call, and
 * what a browser shows that wants to be signed in.
 */
const HANDED_OUT = /^\/(u\/|room\/|add-contact\?|weblink\?)/;

/**
 * Whoever comes there is seen by others, or has seen what is shown only once. So it
 * takes a tap in the application, and no link leads there.
 */
export const isSeenByOthers = (path: string): boolean =>
  /^[^?#]*\/(view-once|status|watch)\//.test(path);

/** The same there. In browsers, where people keep the address of a chat, it opens. */
const isChat = (path: string): boolean => /^[^?#]*\/conversation\//.test(path);

/**
 * Opens it once this person is inside, or whoever comes if nobody was signed in.
 * False for any other address.
 */
export function keepForLater(path: string, userId: string | null): boolean {
  if (!HANDED_OUT.test(path)) return false;
  setPendingAccountAction({ type: 'open_link', userId, path });
  return true;
}

/**
 * Where an ordinary start begins. From elsewhere the way to the chats would
 * draw all that stands around them twice.
 */
export const startPath = () => (accountInSlot(ACTIVE_SLOT) ? '/chats' : '/');

/** The first path after a restart: that of a link has been followed before. */
let repeated: string | null = null;

/**
 * Files aren't pages. Those of other applications come as shares, and what a
 * plain path still reaches are this application's own.
 */
const IS_FILE = /^(file|content):/i;

/** The path to open for a link that the system hands over; null for none. */
export function redirectSystemPath(link: {
  path: string;
  /** It started the application. */
  initial: boolean;
}): string | null {
  const { path: given } = link;
  if (IS_FILE.test(given) || isSeenByOthers(given) || isChat(given))
    return link.initial ? startPath() : null;
  if (!isTestUpdatesPath(link.path)) {
    // Over the main screens, so that there is a way back to them.
    if (!link.initial) return link.path;
    const path = link.path.replace(/^\w+:\/+/, '/');
    if (isRestarted) repeated ??= path;
    if (path === '/' || (path === repeated && HANDED_OUT.test(path)))
      return startPath();
    const userId = accountInSlot(ACTIVE_SLOT)?.userId ?? null;
    return keepForLater(path, userId) ? startPath() : link.path;
  }
  handleTestUpdatesLink(link.path).catch(() => undefined);
  return link.initial ? startPath() : null;
}
