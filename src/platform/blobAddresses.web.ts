/** What picked and edited files hold, by the address that stands for each. */
const held = new Map<string, Blob>();

/**
 * Opened as a page, an address runs what it holds as this application. So only
 * what can't be a page keeps its type; views look at the content.
 */
export function addressOf(blob: Blob): string {
  const isPicture = /^(image|video|audio)\/(?!svg)/.test(blob.type);
  const type = isPicture ? blob.type : 'application/octet-stream';
  const shown = blob.type === type ? blob : blob.slice(0, blob.size, type);
  const address = URL.createObjectURL(shown);
  held.set(address, blob);
  return address;
}

/** Reading it by its address would bring a whole video into memory. */
export function blobAt(address: string): Blob {
  const blob = held.get(address);
  if (!blob) throw new Error(`Nothing is at ${address}`);
  return blob;
}

export function releaseAddress(address: string): void {
  URL.revokeObjectURL(address);
  held.delete(address);
}
