import { useEffect, useState } from 'react';

import {
  type Contact,
  listContacts,
  listContactsLocal,
} from '../../people/contactsService';

/** Read whenever they are needed; meanwhile those of the last time. Null at first. */
export function useContacts(isNeeded: boolean): Contact[] | null {
  const [contacts, setContacts] = useState<Contact[] | null>(null);
  useEffect(() => {
    if (!isNeeded) return;
    let isCurrent = true;
    const take = (found: Contact[]) => {
      if (isCurrent) setContacts(found);
    };
    listContacts()
      .catch(listContactsLocal)
      .then(take, () => setContacts((known) => known ?? []));
    return () => {
      isCurrent = false;
    };
  }, [isNeeded]);
  return contacts;
}
