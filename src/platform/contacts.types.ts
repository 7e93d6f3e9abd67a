export type AddressBookEntry = { name: string; numbers: string[] };

/** The phone's own address book: names and numbers, nothing else of it. */
export interface AddressBook {
  /** Never asks. */
  isAllowedAsync(): Promise<boolean>;
  /** Asks while the person has not decided yet. */
  requestAsync(): Promise<boolean>;
  /** Where a person allows it who refused before. */
  openSettingsAsync(): Promise<void>;
  listAsync(): Promise<AddressBookEntry[]>;
}
