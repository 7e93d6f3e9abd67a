import { useEffect, useState } from 'react';

import { useNetworkStore } from '../../store/networkStore';
import { afterPause } from '../../utils/afterPause';
import { type ProfileMatch, searchProfiles } from './peopleService';

const PAUSE_MS = 400;

type Answer = { query: string; people: ProfileMatch[]; hasFailed: boolean };

const NOBODY: ProfileMatch[] = [];

/** Searches once the person pauses in typing; `retry` asks the same again. */
export function usePeopleSearch(text: string, pauseMs = PAUSE_MS) {
  const query = text.trim();
  const [answer, setAnswer] = useState<Answer>();
  const [attempt, setAttempt] = useState(0);
  // A search that failed for want of a connection is made again with it.
  const backOnlineAt = useNetworkStore((state) => state.backOnlineAt);

  useEffect(() => {
    if (query === '') return;
    const ask = () => searchProfiles(query).catch(() => null);
    return afterPause(pauseMs, ask, (people) =>
      setAnswer({
        query,
        people: people ?? NOBODY,
        hasFailed: people === null,
      }),
    );
  }, [query, pauseMs, attempt, backOnlineAt]);

  const isSearching = query !== '' && answer?.query !== query;
  return {
    isSearching,
    // The last answer stays until the next one is there.
    people: query === '' ? NOBODY : (answer?.people ?? NOBODY),
    hasFailed: !isSearching && query !== '' && answer?.hasFailed === true,
    retry() {
      setAnswer(undefined);
      setAttempt(attempt + 1);
    },
  };
}
