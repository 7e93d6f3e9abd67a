import { searchKey } from '../../utils/searchKey';

/** Somebody who can be chosen for a group. */
export type GroupCandidate = {
  id: string;
  username: string;
  name: string;
  avatarUrl: string | null;
};

type Known = Record<'contacts' | 'partners' | 'found', GroupCandidate[]>;

/** `found` match already, the others by name or username. Everybody is there once. */
export function matchCandidates(
  text: string,
  { contacts, partners, found }: Known,
): { contacts: GroupCandidate[]; others: GroupCandidate[] } {
  const wanted = searchKey(withoutAt(text));
  const matches = ({ name, username }: GroupCandidate) =>
    searchKey(name).includes(wanted) || username.toLowerCase().includes(wanted);
  const beyond = (people: GroupCandidate[], known: GroupCandidate[]) => {
    const ids = new Set(known.map(({ id }) => id));
    return people.filter(({ id }) => !ids.has(id));
  };
  return {
    contacts: contacts.filter(matches),
    others: [
      ...beyond(partners, [...contacts, ...found]).filter(matches),
      ...beyond(found, contacts),
    ],
  };
}

export const withoutAt = (text: string) => text.trim().replace(/^@/, '');
