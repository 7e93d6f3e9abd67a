import { t } from '../i18n';
import { documentPicker } from '../platform/documentPicker';
import {
  type ChosenDocument,
  DocumentPickerMissingError,
} from '../platform/documentPicker.types';
import { withAppLockHeld } from '../services/appLockHold';
import { sanitizeFileName } from './fileNames';
import { formatBytes } from './formats';
import { discardPicked } from './mediaFolder';

const MAX_DOCUMENT_BYTES = 1024 ** 3;
const LIMIT_IN_WORDS = '1 GB';

export type PickedDocument = {
  uri: string;
  name: string;
  mimeType: string;
  /** 0 when not reported. */
  byteSize: number;
};

/** Its message is for the person. */
export class DocumentRefusedError extends Error {}

export class DocumentTooLargeError extends DocumentRefusedError {
  override readonly name = 'DocumentTooLargeError';
  constructor(readonly byteSize: number) {
    const size = formatBytes(byteSize);
    super(t('chat', 'documentTooLarge', { size, limit: LIMIT_IN_WORDS }));
  }
}

/** What was picked or shared, unless it is too large to be sent. */
export function documentFrom({
  uri,
  name,
  mimeType,
  byteSize,
}: ChosenDocument): PickedDocument {
  if (byteSize !== null && byteSize > MAX_DOCUMENT_BYTES) {
    void discardPicked(uri);
    throw new DocumentTooLargeError(byteSize);
  }
  return {
    uri,
    name: sanitizeFileName(name) ?? 'Document',
    mimeType: mimeType ?? 'application/octet-stream',
    byteSize: byteSize ?? 0,
  };
}

/** Null when the person backs out. */
export async function pickDocument(): Promise<PickedDocument | null> {
  const chosen = await withAppLockHeld(documentPicker.pickAsync).catch(
    (error: unknown) => {
      if (error instanceof DocumentPickerMissingError)
        throw new DocumentRefusedError(t('chat', 'documentsNeedUpdate'), {
          cause: error,
        });
      throw error;
    },
  );
  return chosen && documentFrom(chosen);
}
