import { handleTestUpdatesLink, isTestUpdatesPath } from '../services/updates';

/** The path to open for a link that the system hands over; null for none. */
export function redirectSystemPath(link: {
  path: string;
  /** It started the application. */
  initial: boolean;
}): string | null {
  if (!isTestUpdatesPath(link.path)) return link.path;
  handleTestUpdatesLink(link.path).catch(() => undefined);
  return link.initial ? '/' : null;
}
