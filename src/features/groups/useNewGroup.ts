import { useRef, useState } from 'react';

import { t } from '../../i18n';
import { digest } from '../../platform/digest';
import { noteScreen, openConversation } from '../../services/openConversation';
import { ServerError } from '../../services/serverAnswer';
import type { GroupCandidate } from './groupCandidates';
import { createGroup } from './groupService';

/** What a person is putting together until it is a group. */
export function useNewGroup() {
  const [title, setTitle] = useState('');
  const [chosen, setChosen] = useState<GroupCandidate[]>([]);
  const [failure, setFailure] = useState('');
  const [isCreating, setIsCreating] = useState(false);
  // The same group again is a further try; another name or person is another.
  const tried = useRef({ group: '', request: '' });

  async function create() {
    setFailure('');
    setIsCreating(true);
    const isStillHere = noteScreen();
    const memberIds = chosen.map(({ id }) => id);
    const group = JSON.stringify([title, memberIds]);
    if (tried.current.group !== group)
      tried.current = { group, request: digest.randomUUID() };
    try {
      const { request } = tried.current;
      const id = await createGroup(title, memberIds, request);
      if (isStillHere())
        openConversation({ id, initialName: title.trim() }, { inPlace: true });
    } catch (error) {
      setFailure(
        error instanceof ServerError
          ? error.message
          : t('groupCreate', 'createFailed'),
      );
    } finally {
      setIsCreating(false);
    }
  }

  return {
    title,
    setTitle(typed: string) {
      setFailure('');
      setTitle(typed);
    },
    chosen,
    /** Chooses somebody, or no longer. */
    toggle(person: GroupCandidate) {
      setFailure('');
      setChosen((people) =>
        people.some(({ id }) => id === person.id)
          ? people.filter(({ id }) => id !== person.id)
          : [...people, person],
      );
    },
    failure,
    isReady: title.trim() !== '' && chosen.length > 0,
    isCreating,
    create,
  };
}
