import { useEffect, useReducer } from 'react';

import type { Profile } from '../../services/backendRows';
import { lastStanding } from '../../sync/standing';
import { reuseValue } from '../../utils/reuse';
import { type About, followPerson } from './followPerson';

export type Person = {
  profile: Profile | null;
  /** As the user saved it. */
  savedName: string | null;
  phone: string | null;
  /** The direct chat with them. */
  conversationId: string | null;
};

const nothingOf = (id: string): About => ({
  known: null,
  sharedPhone: null,
  isSaved: lastStanding(id)?.isContact,
});

const withNews = (about: About, news: Partial<About>): About =>
  reuseValue(about, { ...about, ...news });

/** Null until it is read. The person stays the same as long as the screen does. */
export function usePerson(id: string) {
  const [{ known, sharedPhone, isSaved }, learn] = useReducer(
    withNews,
    id,
    nothingOf,
  );
  useEffect(() => followPerson(id, learn), [id]);

  const person: Person | null = known && {
    profile: known.profile,
    savedName: known.entry?.name.trim() || null,
    phone: known.entry?.phone || sharedPhone,
    conversationId: known.conversationId,
  };
  return {
    person,
    isSaved,
    setIsSaved: (saved: boolean) => learn({ isSaved: saved }),
  };
}
