import { findDirectChat } from '../../database/dao/conversationsDao';
import {
  getPhoneContact,
  type PhoneContact,
} from '../../database/dao/phoneContactsDao';
import { getLocalProfile } from '../../database/dao/profilesDao';
import type { Profile } from '../../services/backendRows';
import { onPeopleChanged } from '../../services/peopleChanges';
import { onBackOnline } from '../../store/networkStore';
import { coalesced } from '../../utils/coalesced';
import { getContactPhone, isContact } from '../people/contactsService';
import { refreshProfile } from '../people/peopleService';

/** What this phone knows. */
type Known = {
  profile: Profile | null;
  entry: PhoneContact | null;
  /** The direct chat with them. */
  conversationId: string | null;
};

export type About = {
  /** Null until it is read. */
  known: Known | null;
  /** The number that the server gives to those who may have it. */
  sharedPhone: string | null;
  /** Undefined until somebody has said so. */
  isSaved: boolean | undefined;
};

async function readKnown(id: string): Promise<Known> {
  const [profile, entry, conversationId] = await Promise.all([
    getLocalProfile(id),
    getPhoneContact(id),
    findDirectChat(id),
  ]);
  return { profile, entry, conversationId };
}

const report = (error: unknown) =>
  console.warn('[Contact] Could not read about a person:', error);

/**
 * Tells what this phone knows of somebody, then what the server says, and all
 * that changes. Returns what ends it: nothing is told any more then.
 */
export function followPerson(
  id: string,
  tell: (news: Partial<About>) => void,
): () => void {
  let isCurrent = true;
  const tellStill = (news: Partial<About>) => {
    if (isCurrent) tell(news);
  };
  const readAgain = coalesced(async () =>
    tellStill({ known: await readKnown(id) }),
  );
  const read = () => void readAgain().catch(report);
  function askServer() {
    refreshProfile(id).catch(report); // Is read again when it is stored.
    isContact(id).then(
      (isSaved) => tellStill({ isSaved }),
      () => undefined, // Nothing is offered then.
    );
    getContactPhone(id).then(
      (sharedPhone) => tellStill({ sharedPhone }),
      () => undefined, // None is shown.
    );
  }

  read();
  askServer();
  const ends = [
    onPeopleChanged(read),
    // What couldn't be asked without a connection is asked now.
    onBackOnline(askServer),
  ];
  return () => {
    isCurrent = false;
    for (const end of ends) end();
  };
}
