import { useEffect, useState } from 'react';

import { useAuthStore } from '../../../services/authStore';
import { useNetworkStore } from '../../../store/networkStore';
import { isContact } from '../contactsService';
import type { ProfileMatch } from '../peopleService';
import { findPerson } from './findPerson';

export type CodeOwner =
  | { state: 'loading' | 'self' | 'missing' | 'unreachable' }
  | { state: 'found'; person: ProfileMatch; isSaved: boolean };

/** Whom a code names. One username for as long as the screen stands. */
export function useCodeOwner(username: string) {
  const isOwn = useIsOwnUsername(username);
  const backOnlineAt = useNetworkStore((state) => state.backOnlineAt);
  const [answer, setAnswer] = useState<CodeOwner>({ state: 'loading' });
  const [attempt, setAttempt] = useState(0);

  useEffect(() => {
    if (isOwn || username === '') return;
    let current = true;
    findOwner(username).then(
      (owner) => current && setAnswer(owner),
      () => current && setAnswer({ state: 'unreachable' }),
    );
    return () => {
      current = false;
    };
  }, [username, isOwn, attempt, backOnlineAt]);

  const known = isOwn ? 'self' : username === '' ? 'missing' : null;
  const owner: CodeOwner = known ? { state: known } : answer;
  return {
    owner,
    retry() {
      setAnswer({ state: 'loading' });
      setAttempt(attempt + 1);
    },
    markSaved: () =>
      setAnswer((found) =>
        found.state === 'found' ? { ...found, isSaved: true } : found,
      ),
  };
}

/** The search for people never finds oneself. */
export function useIsOwnUsername(username: string): boolean {
  const own = useAuthStore((state) => state.profile?.username);
  return Boolean(own) && own?.toLowerCase() === username.toLowerCase();
}

async function findOwner(username: string): Promise<CodeOwner> {
  const person = await findPerson(username);
  if (!person) return { state: 'missing' };
  const isSaved = await isContact(person.id).catch(() => false);
  return { state: 'found', person, isSaved };
}
