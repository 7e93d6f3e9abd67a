import { useEffect, useState } from 'react';

import type { CallPeer } from '../../../calls/callStore';
import { getPhoneContact } from '../../../database/dao/phoneContactsDao';
import { onPeopleChanged } from '../../../services/peopleChanges';

type Saved = { userId: string; name: string };

/** The next screen of the same call begins with it. */
let lastSaved: Saved | null = null;

/** What the other one is called here: as the person saved them, if they did. */
export function usePeerName(peer: CallPeer | null): string {
  const userId = peer?.userId;
  const [saved, setSaved] = useState(lastSaved);
  useEffect(() => {
    if (!userId) return;
    let isCurrent = true;
    const read = () =>
      getPhoneContact(userId).then(
        (contact) => {
          if (!isCurrent) return;
          lastSaved = { userId, name: contact?.name.trim() ?? '' };
          setSaved(lastSaved);
        },
        () => undefined, // Their own name stays.
      );
    void read();
    const stop = onPeopleChanged(() => void read());
    return () => {
      isCurrent = false;
      stop();
    };
  }, [userId]);
  const isTheirs = saved !== null && saved.userId === userId;
  return (isTheirs && saved.name) || (peer?.displayName ?? '');
}
