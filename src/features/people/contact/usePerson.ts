import { useEffect, useState } from 'react';

import { findDirectChat } from '../../../database/dao/conversationsDao';
import {
  getPhoneContact,
  type PhoneContact,
} from '../../../database/dao/phoneContactsDao';
import { getLocalProfile } from '../../../database/dao/profilesDao';
import type { Profile } from '../../../services/backendRows';
import { onPeopleChanged } from '../../../services/peopleChanges';
import { useNetworkStore } from '../../../store/networkStore';
import { reuseValue } from '../../../utils/reuse';
import { lastStanding } from '../../chat/conversation/standing';
import { getContactPhone, isContact } from '../contactsService';
import { refreshProfile } from '../peopleService';

export type Person = {
  profile: Profile | null;
  /** As the user saved it. */
  savedName: string | null;
  phone: string | null;
  /** The direct chat with them. */
  conversationId: string | null;
};

type Known = {
  profile: Profile | null;
  entry: PhoneContact | null;
  conversationId: string | null;
};

const readKnown = async (id: string): Promise<Known> => {
  const [profile, entry, conversationId] = await Promise.all([
    getLocalProfile(id),
    getPhoneContact(id),
    findDirectChat(id),
  ]);
  return { profile, entry, conversationId };
};

const report = (error: unknown) =>
  console.warn('[Contact] Could not read about a person:', error);

/**
 * What this phone knows of somebody, and then what the server says. Null until
 * the first is read. The person stays the same as long as the screen does.
 */
export function usePerson(id: string) {
  const [known, setKnown] = useState<Known | null>(null);
  const [sharedPhone, setSharedPhone] = useState<string | null>(null);
  /** Undefined until somebody has said so. */
  const [isSaved, setIsSaved] = useState(lastStanding(id)?.isContact);
  const backOnlineAt = useNetworkStore((state) => state.backOnlineAt);

  useEffect(() => {
    const read = () =>
      void readKnown(id).then(
        (fresh) => setKnown((shown) => reuseValue(shown, fresh)),
        report,
      );
    read();
    return onPeopleChanged(read);
  }, [id]);

  // What couldn't be asked without a connection is asked now.
  useEffect(() => {
    refreshProfile(id).catch(report);
    isContact(id).then(setIsSaved, () => undefined); // Nothing is offered then.
    getContactPhone(id).then(setSharedPhone, () => undefined); // None is shown.
  }, [id, backOnlineAt]);

  const person: Person | null = known && {
    profile: known.profile,
    savedName: known.entry?.name.trim() || null,
    phone: known.entry?.phone || sharedPhone,
    conversationId: known.conversationId,
  };
  return { person, isSaved, setIsSaved };
}
