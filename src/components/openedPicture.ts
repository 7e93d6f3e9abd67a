/**
 * Somebody may want to see a picture whole soon, by the name and the address that
 * `ForeignPicture` gets. Browsers take long to open one; a phone needn't be told.
 */
export function keepReady(_name: string, _address: string | null): void {}
