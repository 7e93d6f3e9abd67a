/*
 * Describes a browser File by address and metadata; an unknown type becomes plain bytes.
 */
import { addressOf } from './blobAddresses.web';
import type { SharedFile } from './sharedContent.types';

export const sharedFile = (file: File): SharedFile => ({
  uri: addressOf(file),
  name: file.name,
  mimeType: file.type || 'application/octet-stream',
  size: file.size,
});
