import { useState } from 'react';

import { useLater } from '../../../components/useLater';
import type { Attachment, Message } from '../../../database/records';
import { isAttachmentFileGone } from '../../../media/attachmentCache';
import { serverNow } from '../../../services/serverClock';
import { type Fetching, tileNote, type TileNote } from './tileNote';

/** Then a file that hasn't come is said to be on its way. */
const LATE_MS = 120_000;

/** What there is to say of a message's file, as long as it isn't here. */
export function useTileNote(
  { createdAt, syncStatus }: Pick<Message, 'createdAt' | 'syncStatus'>,
  attachment: Attachment | undefined,
  file: { isHere: boolean; isUnreadable?: boolean; fetching: Fetching },
): TileNote | null {
  const [lateIn] = useState(
    () => Date.parse(createdAt) + LATE_MS - serverNow().getTime(),
  );
  return tileNote({
    ...file,
    isAnnounced: attachment !== undefined,
    status: syncStatus,
    isLate: useLater(attachment ? null : lateIn),
    isGone: isAttachmentFileGone(attachment ?? null),
  });
}
