import { digitsOf } from '../../utils/digits';
import { searchKey } from '../../utils/searchKey';
import type { Invitee } from './contactDiscovery';
import { type Contact, contactLabel } from './contactsService';

const MOST_INVITEES = 60;
const MOST_INVITEES_FOUND = 200;
/** Fewer digits are in almost every number. */
const FEWEST_DIGITS = 3;

/** By name, @username or any part of the number. */
export function searchContacts(
  query: string,
  contacts: Contact[],
  invitees: Invitee[],
): { contacts: Contact[]; invitees: Invitee[] } {
  const wanted = searchKey(query.trim());
  if (wanted === '')
    return { contacts, invitees: invitees.slice(0, MOST_INVITEES) };
  const username = wanted.replace(/^@/, '');
  const digits = digitsOf(wanted);
  const hasNumber = (phone: string | null) =>
    digits.length >= FEWEST_DIGITS && phone !== null && phone.includes(digits);
  return {
    contacts: contacts.filter(
      (contact) =>
        searchKey(contactLabel(contact)).includes(wanted) ||
        (contact.username !== '' &&
          contact.username.toLowerCase().includes(username)) ||
        hasNumber(contact.phone),
    ),
    invitees: invitees
      .filter(
        ({ name, phone }) =>
          searchKey(name).includes(wanted) || hasNumber(phone),
      )
      .slice(0, MOST_INVITEES_FOUND),
  };
}
