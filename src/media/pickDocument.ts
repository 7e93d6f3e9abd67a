import { t } from '../i18n';
import { documentPicker } from '../platform/documentPicker';
import { DocumentPickerMissingError } from '../platform/documentPicker.types';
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
  if (!chosen) return null;
  const byteSize = chosen.byteSize ?? 0;
  if (byteSize > MAX_DOCUMENT_BYTES) {
    await discardPicked(chosen.uri);
    throw new DocumentTooLargeError(byteSize);
  }
  return {
    uri: chosen.uri,
    name: sanitizeFileName(chosen.name) ?? 'Document',
    mimeType: chosen.mimeType ?? 'application/octet-stream',
    byteSize,
  };
}
