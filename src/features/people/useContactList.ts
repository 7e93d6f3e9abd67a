import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useState } from 'react';
import { create } from 'zustand';

import { t } from '../../i18n';
import {
  requireStill,
  requireUserId,
  signedInPhone,
} from '../../services/signedInUser';
import { onSignOut } from '../../services/signOutHooks';
import { useNetworkStore } from '../../store/networkStore';
import { reasonOf } from '../../utils/reasonOf';
import {
  hasContactsPermission,
  type Invitee,
  syncPhoneContactsQuietly,
} from './contactDiscovery';
import {
  type Contact,
  listContacts,
  listContactsLocal,
} from './contactsService';

type ContactList = {
  /** Null until they were read once. */
  contacts: Contact[] | null;
  /** People of the address book who are not on the service. */
  invitees: Invitee[] | null;
  /** Whether the address book may be read. */
  isAllowed: boolean | null;
};

const EMPTY: ContactList = { contacts: null, invitees: null, isAllowed: null };

/** What the last screen showed, for the next one to begin with. */
const useContactListStore = create<ContactList>()(() => EMPTY);
onSignOut(() => useContactListStore.setState(EMPTY));

const NOBODY: never[] = [];

export function useContactList() {
  const { contacts, invitees, isAllowed } = useContactListStore();
  const [syncFailure, setSyncFailure] = useState<string | null>(null);
  const backOnlineAt = useNetworkStore((state) => state.backOnlineAt);

  const load = useCallback(async ({ force }: { force: boolean }) => {
    const user = requireUserId();
    const keep = (part: Partial<ContactList>) => {
      requireStill(user);
      useContactListStore.setState(part);
    };
    const isAllowed = await hasContactsPermission();
    keep({ isAllowed });
    if (useContactListStore.getState().contacts === null) {
      const known = await listContactsLocal().catch(() => NOBODY);
      if (known.length > 0) keep({ contacts: known });
    }
    if (isAllowed)
      try {
        const isFirst = useContactListStore.getState().invitees === null;
        const found = await syncPhoneContactsQuietly(signedInPhone(), {
          force: force || isFirst,
        });
        if (found) keep({ invitees: found.notOnOvu });
        setSyncFailure(null);
      } catch (error) {
        setSyncFailure(reasonOf(error, t('people', 'serverUnreachable')));
      }
    try {
      keep({ contacts: await listContacts() });
    } catch (error) {
      console.warn('[Contacts] load failed:', error);
      if (useContactListStore.getState().contacts === null)
        keep({ contacts: NOBODY });
    }
  }, []);

  useFocusEffect(
    useCallback(() => {
      load({ force: false }).catch(() => undefined); // Signed out meanwhile.
      // Also what failed for want of a connection.
      // eslint-disable-next-line react-hooks/exhaustive-deps
    }, [load, backOnlineAt]),
  );

  return {
    contacts: contacts ?? NOBODY,
    invitees: invitees ?? NOBODY,
    isLoading: contacts === null,
    isAllowed,
    syncFailure,
    refresh: () => load({ force: true }).catch(() => undefined),
  };
}
