import type { Attachment } from '../../../database/records';
import { openScreen } from '../../../services/openConversation';

let tapped: Attachment | null = null;

/** Shows a file over the whole screen: from the first frame on, as it is drawn. */
export function openViewer(attachment: Attachment): void {
  tapped = attachment;
  openScreen('media-viewer/[id]', { id: attachment.id });
}

/** Null when the viewer was opened by its address. */
export const tappedAttachment = (id: string): Attachment | null =>
  tapped?.id === id ? tapped : null;
