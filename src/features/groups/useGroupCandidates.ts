import { useMemo } from 'react';

import { useMayNameChat } from '../../services/chatLock';
import { signedInUserId } from '../../services/signedInUser';
import { useChatListStore } from '../chat/list/chatListStore';
import { contactLabel } from '../people/contactsService';
import { useContactList } from '../people/useContactList';
import { usePeopleSearch } from '../people/usePeopleSearch';
import {
  type GroupCandidate,
  matchCandidates,
  withoutAt,
} from './groupCandidates';

const PAUSE_MS = 300;
/** One letter finds half of the world. */
const SHORTEST_TERM = 2;

/** Most people write with each other before they save each other. */
function useChatPartners(): GroupCandidate[] {
  const chats = useChatListStore((state) => state.chats);
  const mayName = useMayNameChat();
  return useMemo(
    () =>
      chats.flatMap(({ id, peerUserId, title, avatarUrl }) =>
        peerUserId && title && mayName(id)
          ? [{ id: peerUserId, username: '', name: title, avatarUrl }]
          : [],
      ),
    [chats, mayName],
  );
}

/**
 * The user's contacts, and beyond them whom they write with and whom a search for `text`
 * finds.
 */
export function useGroupCandidates(text: string) {
  const list = useContactList();
  const term = withoutAt(text);
  const search = usePeopleSearch(
    term.length < SHORTEST_TERM ? '' : term,
    PAUSE_MS,
  );

  const partners = useChatPartners();
  const contacts = useMemo(
    () =>
      list.contacts
        .filter(({ id }) => id !== signedInUserId())
        .map((contact) => ({ ...contact, name: contactLabel(contact) })),
    [list.contacts],
  );
  const found = useMemo(
    () =>
      search.people
        .filter(({ id }) => id !== signedInUserId())
        .map((person) => ({ ...person, name: person.displayName })),
    [search.people],
  );
  const matches = useMemo(
    () => matchCandidates(text, { contacts, partners, found }),
    [text, contacts, partners, found],
  );
  return {
    ...matches,
    isLoading: list.isLoading,
    isSearching: search.isSearching,
    hasFailed: search.hasFailed,
    retry: search.retry,
  };
}
