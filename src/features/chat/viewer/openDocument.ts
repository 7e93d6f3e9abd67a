/*
 * Hands a document to other applications, either to be opened or to be shared. Both ways build the
 * file with givenFile and run inside inOtherApp, and both turn a failure into a warning and an
 * alert, so a caller need not catch it. Opening also corrects the type, since that decides which
 * application is asked.
 */
import type { Attachment } from '../../../database/records';
import { t } from '../../../i18n';
import { handOver } from '../../../platform/handOver';
import { inOtherApp } from '../../../services/appLockHold';
import { showAlert } from '../../../store/dialogs';
import { givenFile } from './saveFile';

const PACKAGE = 'application/vnd.android.package-archive';

type Document = Pick<Attachment, 'mimeType' | 'fileName'>;

/** An application to install, whatever its sender's phone took it for. */
export const isPackage = ({ mimeType, fileName }: Document): boolean =>
  mimeType === PACKAGE || /\.apk$/i.test(fileName ?? '');

/**
 * A file named Game.APK gets the package type even if it came as a zip, as the ending is matched
 * in any case. An empty type falls back to plain bytes.
 */
export const openingType = (document: Document): string =>
  isPackage(document)
    ? PACKAGE
    : document.mimeType || 'application/octet-stream';

/** In another application; a package in the one that installs it. */
export async function openDocument(
  document: Attachment,
  uri: string,
): Promise<void> {
  // The type must follow the spread, or the sender's own would win.
  const file = { ...givenFile(document, uri), mimeType: openingType(document) };
  try {
    await inOtherApp(() => handOver.openAsync(file));
  } catch (error) {
    console.warn('[MediaViewer] Could not open a document elsewhere:', error);
    showAlert(t('viewer', 'noPreviewApp'), t('viewer', 'noPreviewAppBody'));
  }
}

export async function shareDocument(
  document: Attachment,
  uri: string,
): Promise<void> {
  // False from shareAsync and a thrown error lead to different alerts: sharing is unavailable, or
  // it went wrong.
  const title = document.fileName || t('preview', 'document');
  try {
    const file = givenFile(document, uri);
    if (!(await inOtherApp(() => handOver.shareAsync(file, title))))
      showAlert(t('chat', 'notSupported'), t('viewer', 'sharingUnavailable'));
  } catch (error) {
    console.warn('[MediaViewer] Could not share a document:', error);
    showAlert(t('viewer', 'shareFailed'), t('viewer', 'shareWrong'));
  }
}
