/*
 * Finds out which people in the phone's address book have an account, and splits the book into
 * those friends and the remaining numbers. A scan starts either by asking for permission or
 * quietly where permission is already given, and both ways run scanAddressBook. That normalizes
 * the numbers, looks up their owners on the server in chunks, stores the matches on the phone and
 * on the server, and last writes the times that hold back later quiet scans. The lookup of a
 * single number goes through findOwners as well.
 */
import {
  dialCodeOf,
  normalizePhone,
  regionDialCode,
} from '../../components/phoneNumber/phoneNumbers';
import {
  replaceAddressBookMatches,
  type NamedNumber,
} from '../../database/dao/phoneContactsDao';
import { upsertProfilesLocal } from '../../database/dao/profilesDao';
import { readSyncState, writeSyncState } from '../../database/dao/syncStateDao';
import { sortByName } from '../../i18n/names';
import { addressBook } from '../../platform/contacts';
import { withAppLockHeld } from '../../services/appLockHold';
import { answerOf } from '../../services/serverAnswer';
import { requireStill, requireUserId } from '../../services/signedInUser';
import { during } from '../../services/slowReports';
import { supabase } from '../../services/supabase';
import { chunksOf } from '../../utils/chunksOf';
import { digitsOf } from '../../utils/digits';
import { name, nullable, rowShape, text } from '../../utils/rowShape';
import { shared } from '../../utils/shared';
import { removedContactIds } from './removedContacts';

/**
 * A book with 4,500 numbers takes three lookups: 2,000, 2,000 and 500.
 */
const NUMBERS_PER_CALL = 2_000;
const ROWS_PER_UPSERT = 500;
const RESCAN_AFTER_MS = 6 * 60 * 60 * 1_000;

const LAST_SCAN = 'phone_contacts_synced_at';
/**
 * Only the presence of this entry is tested; without it a quiet scan runs however recent LAST_SCAN
 * is.
 */
const SAVED_ON_SERVER = 'phone_contacts_server_v1';

/** The owner of a phone number. The avatar is a storage path. */
export type PhoneOwner = {
  userId: string;
  username: string;
  displayName: string;
  avatarUrl: string | null;
  phone: string;
};
export type Friend = PhoneOwner & { contactName: string };
export type Invitee = { phone: string; name: string };
export type Discovery = { onOvu: Friend[]; notOnOvu: Invitee[] };

type OwnPhone = string | null | undefined;

export const hasContactsPermission = (): Promise<boolean> =>
  addressBook.isAllowedAsync().catch(() => false);

/** Asks for the address book, then looks through it. */
export async function findFriendsFromContacts(
  ownPhone: OwnPhone,
): Promise<Discovery | 'denied'> {
  const isAllowed = await withAppLockHeld(() => addressBook.requestAsync());
  if (!isAllowed) return 'denied';
  return during('contacts', () => scanAddressBook(ownPhone));
}

/** Never asks; null when it may not look or has looked a short while ago. */
export async function syncPhoneContactsQuietly(
  ownPhone: OwnPhone,
  { force = false } = {},
): Promise<Discovery | null> {
  // `force` skips the test of age below, but not this one.
  if (!(await hasContactsPermission())) return null;
  if (!force && (await hasScannedLately())) return null;
  return during('contacts', () => scanAddressBook(ownPhone));
}

/**
 * A scan at 10:00 counts as recent until just before 16:00. A missing LAST_SCAN becomes 0 and an
 * unreadable one NaN, and both lead to a new scan.
 */
async function hasScannedLately(): Promise<boolean> {
  if ((await readSyncState(SAVED_ON_SERVER)) === null) return false;
  const age = Date.now() - Number(await readSyncState(LAST_SCAN));
  // A clock that was put back must not end the scans.
  return age >= 0 && age < RESCAN_AFTER_MS;
}

/**
 * The number is sent as it comes, so the caller must hand over international digits.
 */
export async function findUserByPhone(
  phone: string,
): Promise<PhoneOwner | null> {
  const [owner] = await findOwners([phone]);
  return owner ?? null;
}

const ownerRow = rowShape('phone owner', {
  user_id: text,
  username: nullable(text),
  display_name: nullable(name),
  avatar_url: nullable(text),
  phone: text,
});

/**
 * The key is made of the account and the numbers in their order, so one account doesn't share the
 * answer meant for another.
 */
const lookups = shared<PhoneOwner[]>();

/** The server counts numbers first, and then looks them up once: not for two at a time. */
const findOwners = async (phones: string[]): Promise<PhoneOwner[]> =>
  lookups([requireUserId(), ...phones].join(), async () => {
    answerOf(await supabase.rpc('count_numbers', { phones }));
    const rows = ownerRow.readAll(
      answerOf(await supabase.rpc('find_contacts_by_phone', { phones })),
    );
    return rows.map((row) => ({
      userId: row.user_id,
      username: row.username ?? '',
      displayName: row.display_name ?? '',
      avatarUrl: row.avatar_url,
      phone: row.phone,
    }));
  });

/**
 * Sends the numbers, and nothing else of the address book, to find their
 * owners. Numbers without one are handed back and kept nowhere.
 */
async function scanAddressBook(ownPhone: OwnPhone): Promise<Discovery> {
  const user = requireUserId();
  const names = await collectNumbers(digitsOf(ownPhone ?? ''));
  const friends = new Map<string, Friend>();
  // Chunks go one after another. Somebody who owns several numbers in the book is listed once,
  // under the first one found.
  for (const phones of chunksOf([...names.keys()], NUMBERS_PER_CALL))
    for (const owner of await findOwners(phones))
      if (!friends.has(owner.userId))
        friends.set(owner.userId, {
          ...owner,
          contactName: names.get(owner.phone) ?? owner.displayName,
        });
  // Nothing has been written up to here. If the account changed during the lookups, the matches of
  // one must not land in the data of the other.
  requireStill(user);

  const onOvu = [...friends.values()];
  await replaceAddressBookMatches(onOvu.map(toNamedNumber));
  await rememberContactsOnServer(
    user,
    onOvu.map(({ userId }) => userId),
  );
  await upsertProfilesLocal(
    onOvu.map(({ userId, username, displayName, avatarUrl }) => ({
      id: userId,
      username,
      display_name: displayName,
      avatar_url: avatarUrl,
    })),
  );
  // Written last: a scan that throws further up leaves the old times, so it doesn't hold back the
  // next quiet one.
  await writeSyncState(LAST_SCAN, String(Date.now()));
  await writeSyncState(SAVED_ON_SERVER, String(Date.now()));

  const matched = new Set(onOvu.map(({ phone }) => phone));
  const notOnOvu = [...names]
    .filter(([phone]) => !matched.has(phone))
    .map(([phone, name]) => ({ phone, name }));
  return {
    onOvu: sortByName(onOvu, (friend) => friend.contactName),
    notOnOvu: sortByName(notOnOvu, (invitee) => invitee.name),
  };
}

const toNamedNumber = (friend: Friend): NamedNumber => ({
  userId: friend.userId,
  phone: friend.phone,
  name: friend.contactName,
});

/** International digits with the name of the first entry that holds them. */
async function collectNumbers(ownDigits: string): Promise<Map<string, string>> {
  // Numbers in the book may lack a country code, so normalizePhone gets one to go by: that of the
  // own number, else the region's.
  const dialCode = dialCodeOf(ownDigits) ?? regionDialCode();
  const names = new Map<string, string>();
  for (const { name, numbers } of await addressBook.listAsync())
    for (const number of numbers) {
      const phone = normalizePhone(number, dialCode);
      if (phone === null || phone === ownDigits || names.has(phone)) continue;
      // A nameless entry goes by its digits, so that an invitee has something to be shown and
      // sorted by.
      names.set(phone, name.trim() || phone);
    }
  return names;
}

/** A list that can't be saved now is saved by the next scan. */
async function rememberContactsOnServer(
  user: string,
  friends: string[],
): Promise<void> {
  const removed = await removedContactIds();
  // Whoever the user took off the list stays off it, though the number is still in the address
  // book.
  const rows = friends
    .filter((friend) => friend !== user && !removed.has(friend))
    .map((friend) => ({ owner_user_id: user, contact_user_id: friend }));
  for (const slice of chunksOf(rows, ROWS_PER_UPSERT)) {
    // Rows that exist already are left untouched, so a saved nickname or phone survives the scan.
    const { error } = await supabase.from('contacts').upsert(slice, {
      onConflict: 'owner_user_id,contact_user_id',
      ignoreDuplicates: true,
    });
    // With 1,200 rows the slices are 500, 500 and 200; if the second fails, the first stays saved
    // and the third isn't tried.
    if (!error) continue;
    console.warn(
      '[contacts] Could not save matches to the server:',
      error.message,
    );
    return;
  }
}
