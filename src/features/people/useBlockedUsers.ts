import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useState } from 'react';

import { onBackOnline } from '../../store/networkStore';
import {
  type BlockedUser,
  getBlockedUsers,
  useKnownBlocks,
} from './blockService';

/** Null until the server has said it; `hasFailed`: it can't be asked now. */
export function useBlockedUsers() {
  const [read, setRead] = useState<BlockedUser[] | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const reload = useCallback(async () => {
    try {
      setRead(await getBlockedUsers());
      setHasFailed(false);
    } catch (error) {
      console.warn('[people] Could not read who is blocked:', error);
      setHasFailed(true); // What was read before stays.
    }
  }, []);
  useFocusEffect(
    useCallback(() => {
      void reload();
      return onBackOnline(() => void reload());
    }, [reload]),
  );
  // Whoever was unblocked since is gone at once.
  const known = useKnownBlocks();
  const people = read?.filter(({ id }) => known[id] !== false) ?? null;
  return { people, hasFailed, reload };
}
