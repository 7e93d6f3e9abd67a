import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import type { AddressBook, AddressBookEntry } from './contacts.types';
import { phone } from './phone.node';

/** A test allows the address book by writing it into the phone's folder. */
function read(): AddressBookEntry[] | null {
  try {
    const text = readFileSync(join(phone.folder, 'addressBook.json'), 'utf8');
    return JSON.parse(text) as AddressBookEntry[];
  } catch {
    return null;
  }
}

export const addressBook: AddressBook = {
  isAllowedAsync: async () => read() !== null,
  requestAsync: async () => read() !== null,
  openSettingsAsync: async () => undefined,
  listAsync: async () => read() ?? [],
};
