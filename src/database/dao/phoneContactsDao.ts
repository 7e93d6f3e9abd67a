import { peopleChanged } from '../../services/peopleChanges';
import { getDatabase } from '../client';

/**
 * People on the service whom the user knows by number, under the names that
 * the user saved. "manual": given in this application, which no scan of the
 * address book changes.
 */
export type PhoneContact = {
  userId: string;
  /** International digits; empty when only the name is known. */
  phone: string;
  name: string;
  source: 'address_book' | 'manual';
};
export type NamedNumber = Omit<PhoneContact, 'source'>;

type PhoneContactRow = {
  user_id: string;
  phone: string;
  contact_name: string;
  source: PhoneContact['source'];
};

const toPhoneContact = (row: PhoneContactRow): PhoneContact => ({
  userId: row.user_id,
  phone: row.phone,
  name: row.contact_name,
  source: row.source,
});

export async function getPhoneContacts(): Promise<PhoneContact[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<PhoneContactRow>(
    `SELECT user_id, phone, contact_name, source FROM phone_contacts
     ORDER BY contact_name COLLATE NOCASE`,
  );
  return rows.map(toPhoneContact);
}

export async function getPhoneContact(
  userId: string,
): Promise<PhoneContact | null> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<PhoneContactRow>(
    `SELECT user_id, phone, contact_name, source FROM phone_contacts
     WHERE user_id = ?`,
    [userId],
  );
  return row && toPhoneContact(row);
}

/** Makes the entries that come from the address book equal to the list. */
export async function replaceAddressBookMatches(
  matches: NamedNumber[],
): Promise<void> {
  const db = await getDatabase();
  const now = new Date().toISOString();
  const matched = new Set(matches.map(({ userId }) => userId));
  await db.withTransactionAsync(async (tx) => {
    const known = await tx.getAllAsync<{ user_id: string }>(
      `SELECT user_id FROM phone_contacts WHERE source = 'address_book'`,
    );
    for (const { user_id } of known) {
      if (matched.has(user_id)) continue;
      await tx.runAsync('DELETE FROM phone_contacts WHERE user_id = ?', [
        user_id,
      ]);
    }
    for (const { userId, phone, name } of matches)
      await tx.runAsync(
        `INSERT INTO phone_contacts (user_id, phone, contact_name, source, updated_at)
         VALUES (?, ?, ?, 'address_book', ?)
         ON CONFLICT (user_id) DO UPDATE SET
           phone = CASE source WHEN 'manual' THEN phone ELSE excluded.phone END,
           contact_name = CASE source WHEN 'manual' THEN contact_name
             ELSE excluded.contact_name END,
           updated_at = excluded.updated_at`,
        [userId, phone, name, now],
      );
  });
  peopleChanged();
}

export async function savePhoneContact({
  userId,
  phone,
  name,
}: NamedNumber): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `INSERT INTO phone_contacts (user_id, phone, contact_name, source, updated_at)
     VALUES (?, ?, ?, 'manual', ?)
     ON CONFLICT (user_id) DO UPDATE SET phone = excluded.phone,
       contact_name = excluded.contact_name, source = 'manual',
       updated_at = excluded.updated_at`,
    [userId, phone, name, new Date().toISOString()],
  );
  peopleChanged();
}

/** Leaves the person's entry alone when it stands in the address book. */
export async function removeManualPhoneContact(userId: string): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `DELETE FROM phone_contacts WHERE user_id = ? AND source = 'manual'`,
    [userId],
  );
  peopleChanged();
}
