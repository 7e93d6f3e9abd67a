import { LONGEST_USERNAME } from '../../services/signInRules';

/** A first username for a person who has only typed a name. */
export const usernameFromName = (name: string): string =>
  name
    .toLowerCase()
    .replace(/\s+/g, '.')
    .replace(/[^a-z0-9._]/g, '')
    .replace(/\.{2,}/g, '.')
    .replace(/^\.+|\.+$/g, '')
    .slice(0, LONGEST_USERNAME)
    .replace(/\.+$/, '');
