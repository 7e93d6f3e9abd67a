import type { AddressBook, AddressBookEntry } from './contacts.types';
import { showSystemDialog } from './systemDialog.web';

const KEY = 'phone:addressBook';

/**
 * A browser has no address book, so the person writes one when the application
 * asks for it: a name and a number a line. It belongs to the browser, as the
 * real one belongs to the phone, and outlives a sign-out.
 */
export const addressBook: AddressBook = {
  isAllowedAsync: async () => localStorage.getItem(KEY) !== null,
  async requestAsync() {
    if (localStorage.getItem(KEY) !== null) return true;
    const text = await showSystemDialog({
      title: 'Allow Wendral to read your contacts?',
      message:
        'A browser has no address book. Write who should be in it: a name and a number on each line.',
      placeholder: 'Sara +961 3 123 456\nOmar +968 9212 3456',
      accept: 'Allow',
      refuse: 'Don’t allow',
    });
    if (text === null) return false;
    localStorage.setItem(KEY, text);
    return true;
  },
  listAsync: async () =>
    (localStorage.getItem(KEY) ?? '').split('\n').flatMap(readLine),
};

/** The number is what stands at the end of the line. */
function readLine(line: string): AddressBookEntry[] {
  const match = /^(.*?)\s*(\+?\d[\d\s()-]*)$/.exec(line.trim());
  return match ? [{ name: match[1] ?? '', numbers: [match[2] ?? ''] }] : [];
}
