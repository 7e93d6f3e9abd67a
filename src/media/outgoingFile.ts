import type { OutgoingFile } from '../database/dao/uploadQueueDao';
import type { PickedDocument } from './pickDocument';

/** What most kinds of files leave out. */
export const PLAIN_FILE = {
  byteSize: 0,
  durationMs: null,
  waveform: null,
  width: null,
  height: null,
  thumbnail: null,
  fileName: null,
  preparation: null,
};

export const documentFile = ({
  uri,
  name,
  ...document
}: PickedDocument): OutgoingFile => ({
  ...PLAIN_FILE,
  ...document,
  localUri: uri,
  fileName: name,
  storageBucket: 'documents',
});
