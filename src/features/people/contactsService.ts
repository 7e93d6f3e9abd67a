/*
 * Keeps the user's contacts, which live in two places: the phone book stored on this phone and the
 * `contacts` table on the server. Reading joins both with the people's profiles in merge, where
 * the phone book's names and numbers win over the server's. Adding and renaming write to the
 * server first and then to the phone. Removing first leaves a mark on the phone, which scans and
 * listContacts respect and addContact takes away again. Functions that wait before they store
 * something check that the same user is still signed in.
 */
import {
  getPhoneContact,
  getPhoneContacts,
  type PhoneContact,
  removeManualPhoneContact,
  savePhoneContact,
} from '../../database/dao/phoneContactsDao';
import {
  getLocalProfiles,
  type LocalProfile,
  upsertProfilesLocal,
} from '../../database/dao/profilesDao';
import { sortByName } from '../../i18n/names';
import { answerOf } from '../../services/serverAnswer';
import { requireStill, requireUserId } from '../../services/signedInUser';
import { supabase } from '../../services/supabase';
import { noteBadges } from '../../services/verifiedPeople';
import { idChunksOf } from '../../utils/chunksOf';
import { digitsOf } from '../../utils/digits';
import { name, nullable, type Row, rowShape, text } from '../../utils/rowShape';
import { findUserByPhone } from './contactDiscovery';
import { type ProfileMatch, searchProfiles, toMatch } from './peopleService';
import {
  markContactRemoved,
  removedContactIds,
  unmarkContactRemoved,
} from './removedContacts';

export type Contact = {
  id: string;
  username: string;
  displayName: string;
  avatarUrl: string | null;
  /** The user's own name for the person. */
  nickname: string | null;
  /** International digits. */
  phone: string | null;
  /** Stands on the list that the server keeps. */
  saved: boolean;
};

/**
 * A nickname of blanks counts as none. The result is empty when the display name is empty too;
 * merge drops such contacts.
 */
export const contactLabel = ({ nickname, displayName }: Contact): string =>
  nickname?.trim() || displayName;

const contactRow = rowShape('contact', {
  contact_user_id: text,
  nickname: nullable(text),
  phone: nullable(text),
});
type ContactRow = Row<typeof contactRow>;

/** The contacts as this phone knows them: what a screen shows at once. */
export async function listContactsLocal(): Promise<Contact[]> {
  // Without the server's rows, `saved` is false for everybody in this list, whatever the server
  // holds.
  const phoneBook = await getPhoneContacts();
  const profiles = await getLocalProfiles(
    phoneBook.map(({ userId }) => userId),
  );
  return merge(phoneBook, [], profiles);
}

/** The phone book and the server's list in one, with fresh profiles. */
export async function listContacts(): Promise<Contact[]> {
  const user = requireUserId();
  const [known, rows, removed] = await Promise.all([
    getPhoneContacts(),
    readServerList(user),
    removedContactIds(),
  ]);
  // Both lists were read for `user`, so they must not be stored once somebody else has signed in.
  requireStill(user);

  const inPhoneBook = new Set(known.map(({ userId }) => userId));
  // Only rows that carry a name or a number are worth a phone book entry. Bare ones still reach
  // the list through `rows`, provided that a profile is known.
  const fromOtherPhones = rows
    .filter(
      (row) =>
        (row.phone || row.nickname) &&
        !inPhoneBook.has(row.contact_user_id) &&
        !removed.has(row.contact_user_id),
    )
    .map((row): PhoneContact => ({
      userId: row.contact_user_id,
      phone: row.phone ?? '',
      name: row.nickname ?? '',
      source: 'manual',
    }));
  // Not waited for: the list below is built from the entries in hand, so a failed save costs
  // nothing now.
  for (const contact of fromOtherPhones)
    savePhoneContact(contact).catch(ignored);

  const phoneBook = [...known, ...fromOtherPhones];
  const ids = [
    ...new Set([
      ...phoneBook.map(({ userId }) => userId),
      ...rows.map((row) => row.contact_user_id),
    ]),
  ];
  const profiles = await getLocalProfiles(ids);
  // The server's profiles replace the local ones of the same id; where it gave none, the local
  // ones remain.
  for (const profile of await readServerProfiles(user, ids))
    profiles.set(profile.id, profile);
  return merge(phoneBook, rows, profiles);
}

/** On a new phone: the names that the person gave on the last one. */
export async function bringSavedContacts(): Promise<boolean> {
  // A phone book with even one entry means that this isn't a new phone, and the server isn't
  // asked.
  if ((await getPhoneContacts()).length > 0) return false;
  // The names are brought over as a side effect of listContacts, which starts saving what this
  // phone lacks.
  return (await listContacts()).length > 0;
}

// What is learnt on the way only saves a later request.
const ignored = () => undefined;

async function readServerList(user: string): Promise<ContactRow[]> {
  const answer = await supabase
    .from('contacts')
    .select('contact_user_id, nickname, phone')
    .eq('owner_user_id', user);
  return contactRow.readAll(answerOf(answer));
}

const profileRow = rowShape('profile of a contact', {
  id: text,
  username: nullable(text),
  display_name: nullable(name),
  avatar_url: nullable(text),
  bio: nullable(text),
});

/** None when the server can't be reached: the local profiles will do. */
async function readServerProfiles(
  user: string,
  ids: string[],
): Promise<LocalProfile[]> {
  const answers = await Promise.all(
    idChunksOf(ids).map((chunk) =>
      supabase
        .from('profiles')
        .select('id, username, display_name, avatar_url, bio, verified_at')
        .in('id', chunk),
    ),
  );
  // The raw rows are passed on because `verified_at` isn't part of profileRow.
  for (const { data } of answers) noteBadges(data);
  const rows = answers.flatMap(({ data }) => profileRow.readAll(data));
  requireStill(user);
  upsertProfilesLocal(rows).catch(ignored);
  return rows.map(toMatch);
}

/**
 * Phone book entries go in first, and server rows then mark them as saved, fill gaps or add
 * people. An entry "Sam" without a number and a row "Samuel" with 4912345 become "Sam", 4912345,
 * saved.
 */
function merge(
  phoneBook: PhoneContact[],
  rows: ContactRow[],
  profiles: Map<string, LocalProfile>,
): Contact[] {
  const contacts = new Map<string, Contact>();
  for (const { userId, name, phone } of phoneBook) {
    const profile = profiles.get(userId);
    // An empty number becomes null here, so that `??` further down can fall back to the server's.
    contacts.set(userId, {
      id: userId,
      username: profile?.username ?? '',
      displayName: profile?.displayName ?? name,
      avatarUrl: profile?.avatarUrl ?? null,
      nickname: name,
      phone: phone || null,
      saved: false,
    });
  }
  for (const { contact_user_id: id, nickname, phone } of rows) {
    const inPhoneBook = contacts.get(id);
    const person = inPhoneBook ?? profiles.get(id);
    // Somebody with neither an entry nor a profile can't be shown and is left out.
    if (!person) continue;
    contacts.set(id, {
      id,
      username: person.username,
      displayName: person.displayName,
      avatarUrl: person.avatarUrl,
      nickname: inPhoneBook?.nickname ?? nickname,
      phone: inPhoneBook?.phone ?? phone,
      saved: true,
    });
  }
  const named = [...contacts.values()].filter((contact) =>
    contactLabel(contact),
  );
  return sortByName(named, contactLabel);
}

/**
 * Asks for the count alone, so no rows travel. Callers must be ready for a rejection, as
 * isInContactList is.
 */
export async function isContact(userId: string): Promise<boolean> {
  const answer = await supabase
    .from('contacts')
    .select('*', { count: 'exact', head: true })
    .eq('owner_user_id', requireUserId())
    .eq('contact_user_id', userId);
  answerOf(answer);
  return (answer.count ?? 0) > 0;
}

/** Also from this phone's address book. Not where the server can't be asked. */
export const isInContactList = async (userId: string): Promise<boolean> =>
  (await getPhoneContact(userId)) !== null ||
  isContact(userId).catch(() => false);

/** A name or number that isn't given stays as it was. */
export async function addContact(
  userId: string,
  { nickname, phone }: { nickname?: string; phone?: string } = {},
): Promise<void> {
  const user = requireUserId();
  if (userId === user) throw new Error('That’s you — you can’t add yourself.');
  // A key that is left out keeps its column unchanged, whereas a blank nickname is sent as null
  // and clears the old one.
  const row = {
    owner_user_id: user,
    contact_user_id: userId,
    ...(nickname !== undefined && { nickname: nickname.trim() || null }),
    ...(phone !== undefined && { phone }),
  };
  // With neither name nor number there is nothing to update, so an existing row is ignored instead
  // of overwritten.
  answerOf(
    await supabase.from('contacts').upsert(row, {
      onConflict: 'owner_user_id,contact_user_id',
      ignoreDuplicates: nickname === undefined && phone === undefined,
    }),
  );
  requireStill(user);
  // Without this, scans would go on leaving the person out after they were added again by hand.
  await unmarkContactRemoved(userId);
}

/** The name holds against the address book from now on. */
export async function renameContact(
  userId: string,
  name: string,
): Promise<void> {
  const nickname = name.trim();
  await addContact(userId, { nickname });
  // The entry is saved whole, so the known number has to be carried over or the new name would
  // erase it.
  const known = await getPhoneContact(userId);
  await savePhoneContact({ userId, phone: known?.phone ?? '', name: nickname });
}

export async function removeContact(userId: string): Promise<void> {
  // First, so that no scan meanwhile puts the person back.
  await markContactRemoved(userId);
  // If this fails, the mark made above stays, and scans still won't put the person back.
  answerOf(
    await supabase
      .from('contacts')
      .delete()
      .eq('owner_user_id', requireUserId())
      .eq('contact_user_id', userId),
  );
  await removeManualPhoneContact(userId);
}

/**
 * The user's own number and a number without an account are ordinary outcomes; other failures
 * reject the promise.
 */
export type AddedByPhone =
  | { status: 'self' }
  | { status: 'not_on_ovu' }
  | { status: 'added'; contact: Contact };

export async function addContactByPhone({
  phoneDigits,
  name,
  ownPhone,
}: {
  phoneDigits: string;
  name: string;
  ownPhone?: string;
}): Promise<AddedByPhone> {
  const digits = digitsOf(phoneDigits);
  // Answered without a request. When `ownPhone` isn't given, the user's own number gets as far as
  // addContact, which throws.
  if (ownPhone && digitsOf(ownPhone) === digits) return { status: 'self' };
  const owner = await findUserByPhone(digits);
  if (!owner) return { status: 'not_on_ovu' };

  const { userId, username, displayName, avatarUrl, phone } = owner;
  // With a blank name, the display name of this moment is saved as the nickname.
  const nickname = name.trim() || displayName;
  await addContact(userId, { nickname, phone });
  // Comes after addContact, so nothing is stored on this phone if that throws.
  await savePhoneContact({ userId, phone, name: nickname });
  await upsertProfilesLocal([
    { id: userId, username, display_name: displayName, avatar_url: avatarUrl },
  ]);
  return {
    status: 'added',
    contact: {
      id: userId,
      username,
      displayName,
      avatarUrl,
      nickname,
      phone,
      saved: true,
    },
  };
}

/** From this phone, else from the server's list, else from the person. */
export async function getContactPhone(userId: string): Promise<string | null> {
  // A failed read counts as an unknown person, and the search goes on with the server.
  const known = await getPhoneContact(userId).catch(() => null);
  if (known?.phone) return known.phone;

  const user = requireUserId();
  const { data: row } = await supabase
    .from('contacts')
    .select('phone, nickname')
    .eq('owner_user_id', user)
    .eq('contact_user_id', userId)
    .maybeSingle<Pick<ContactRow, 'phone' | 'nickname'>>();
  // Saved on the phone so that the next call ends at the first step. The server's nickname goes
  // before the local name.
  if (row?.phone) {
    requireStill(user);
    const name = row.nickname ?? known?.name ?? '';
    savePhoneContact({ userId, phone: row.phone, name }).catch(ignored);
    return row.phone;
  }
  // The last resort. Numbers are kept as bare digits, so "+4912345" is returned as "4912345"; an
  // empty answer gives null.
  const { data: shared } = await supabase.rpc('get_contact_phone', {
    target: userId,
  });
  return typeof shared === 'string' && shared !== ''
    ? shared.replace(/^\+/, '')
    : null;
}

/**
 * The search may also return similar names, so only a full match counts, in whatever case:
 * "Sara_K" finds "sara_k" but not "sara_k2".
 */
export async function findByUsername(
  username: string,
): Promise<ProfileMatch | null> {
  const wanted = username.toLowerCase();
  const matches = await searchProfiles(username);
  return (
    matches.find((match) => match.username.toLowerCase() === wanted) ?? null
  );
}
