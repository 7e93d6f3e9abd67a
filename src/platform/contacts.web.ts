import type { AddressBook, AddressBookEntry } from './contacts.types';
import { showSystemDialog, spoken } from './systemDialog.web';

const KEY = 'phone:addressBook';

/**
 * A browser has no address book, so the person writes one when the application
 * asks for it: a name and a number a line. It belongs to the browser, as the
 * real one belongs to the phone, and outlives a sign-out.
 */
export const addressBook: AddressBook = {
  isAllowedAsync: async () => localStorage.getItem(KEY) !== null,
  requestAsync: ask,
  // The same window: there is no other place to change one's mind.
  openSettingsAsync: async () => void (await ask()),
  listAsync: async () =>
    (localStorage.getItem(KEY) ?? '').split('\n').flatMap(readLine),
};

async function ask(): Promise<boolean> {
  if (localStorage.getItem(KEY) !== null) return true;
  const text = await showSystemDialog({
    title: spoken(
      'Allow Wendral to read your contacts?',
      'هل تسمح لتطبيق Wendral بقراءة جهات اتصالك؟',
    ),
    message: spoken(
      'A browser has no address book. Write who should be in it: a name and a number on each line.',
      'لا يوجد دفتر عناوين في المتصفح. اكتب من تريد أن يكون فيه: اسم ورقم في كل سطر.',
    ),
    placeholder: 'Sara +961 3 123 456\nOmar +968 9212 3456',
    accept: spoken('Allow', 'سماح'),
    refuse: spoken('Don’t allow', 'عدم السماح'),
  });
  if (text === null) return false;
  localStorage.setItem(KEY, text);
  return true;
}

/** The number is what stands at the end of the line, perhaps in Arabic digits. */
function readLine(line: string): AddressBookEntry[] {
  const match = /^(.*?)\s*(\+?\p{Nd}[\p{Nd}\s()-]*)$/u.exec(line.trim());
  return match ? [{ name: match[1] ?? '', numbers: [match[2] ?? ''] }] : [];
}
