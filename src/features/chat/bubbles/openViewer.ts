import type { Attachment } from '../../../database/records';
import { peekAttachmentAddress } from '../../../media/attachmentCache';
import { openScreen } from '../../../services/openConversation';
import { showTapped } from './showTapped';

let tapped: Attachment | null = null;

/** Shows a file over the whole screen: from the first frame on, as it is drawn. */
export function openViewer(attachment: Attachment): void {
  tapped = attachment;
  const { id, mimeType } = attachment;
  const isPhoto = mimeType.startsWith('image/');
  showTapped(isPhoto ? peekAttachmentAddress(attachment) : null, () =>
    openScreen('media-viewer/[id]', { id }),
  );
}

/** Null when the viewer was opened by its address. */
export const tappedAttachment = (id: string): Attachment | null =>
  tapped?.id === id ? tapped : null;
