import { useEffect, useState } from 'react';

import { requireConnection } from '../../../store/networkStore';
import {
  type Contact,
  listContacts,
  listContactsLocal,
} from '../../people/contactsService';

async function readContacts(): Promise<Contact[]> {
  requireConnection();
  return listContacts();
}

/** Read whenever they are needed; meanwhile those of the last time. Null at first. */
export function useContacts(isNeeded: boolean): Contact[] | null {
  const [contacts, setContacts] = useState<Contact[] | null>(null);
  useEffect(() => {
    if (!isNeeded) return;
    let isCurrent = true;
    const take = (found: Contact[]) => {
      if (isCurrent) setContacts(found);
    };
    readContacts()
      .catch(listContactsLocal)
      .then(take, () => setContacts((known) => known ?? []));
    return () => {
      isCurrent = false;
    };
  }, [isNeeded]);
  return contacts;
}
