import { useEffect, useState } from 'react';
import { useStore } from 'zustand';

import { getProfileNamesByIds } from '../../../database/dao/profilesDao';
import type { Message } from '../../../database/records';
import { onPeopleChanged } from '../../../services/peopleChanges';
import { reuseMap } from '../../../utils/reuse';
import type { OpenChat } from './openChat';

const NOBODY = new Map<string, string>();

/** One text for the same people, whoever of them wrote last. */
const writersOf = (messages: Message[]) =>
  [...new Set(messages.map(({ senderId }) => senderId))].sort().join();

/** Who writes in a group, by id, as far as this phone knows their names. */
export function useWriterNames(
  { feed }: OpenChat,
  isGroup: boolean,
): Map<string, string> {
  const writers = useStore(feed.store, ({ messages }) =>
    isGroup ? writersOf(messages) : '',
  );
  const [names, setNames] = useState(NOBODY);
  useEffect(() => {
    if (writers === '') return;
    let isWanted = true;
    const read = () =>
      void getProfileNamesByIds(writers.split(','))
        .then((found) => {
          if (isWanted) setNames((shown) => reuseMap(shown, found));
        })
        .catch((error: unknown) =>
          console.warn('[Conversation] Could not read names:', error),
        );
    read();
    const stop = onPeopleChanged(read);
    return () => {
      isWanted = false;
      stop();
    };
  }, [writers]);
  return names;
}
