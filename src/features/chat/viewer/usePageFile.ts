import { useEffect, useState } from 'react';

import type { Attachment } from '../../../database/records';
import {
  ensureAttachmentCached,
  isAskedFor,
  isAttachmentFileGone,
  useAttachmentAddress,
} from '../../../media/attachmentCache';
import { getAttachmentById } from '../../../media/attachmentStore';
import { mayAutoDownload } from '../../../media/autoDownload';
import { useNetworkStore } from '../../../store/networkStore';
import { reuseValue } from '../../../utils/reuse';
import { afterOpening } from '../conversation/afterOpening';

export type PageFile = {
  /** Undefined until it was read. */
  attachment: Attachment | undefined;
  /** What can be drawn; null until the file is here. */
  address: string | null;
  /** Nobody can bring it back this moment. */
  isGone: boolean;
  /** Phones that may have it were asked to. */
  isAskedFor: boolean;
};

/**
 * The file of a page. One in view is fetched in any case, and again when the
 * network is back; a photo beside it where photos come by themselves.
 */
export function usePageFile(
  id: string,
  { known, isCurrent }: { known: Attachment | null; isCurrent: boolean },
): PageFile {
  const [attachment, setAttachment] = useState(known ?? undefined);
  const [isGone, setIsGone] = useState(false);
  const [wasAskedFor, setWasAskedFor] = useState(false);
  const address = useAttachmentAddress(attachment);
  const backOnlineAt = useNetworkStore((state) => state.backOnlineAt);
  const isHere = address !== null;

  useEffect(() => {
    let isOpen = true;
    async function read() {
      const row = await getAttachmentById(id);
      if (isOpen && row) setAttachment((shown) => reuseValue(shown, row));
      return row;
    }
    async function fetch() {
      const row = await read();
      if (!row || !isOpen || isHere) return;
      const comesAlong =
        row.mimeType.startsWith('image/') && (await mayAutoDownload('photos'));
      if (!isCurrent && !comesAlong) return;
      const uri = await ensureAttachmentCached(row, { force: isCurrent });
      if (uri === null && isCurrent) {
        const now = await read();
        if (!isOpen) return;
        setIsGone(isAttachmentFileGone(now));
        setWasAskedFor(isAskedFor(id));
      }
    }
    const report = (error: unknown) =>
      console.warn('[MediaViewer] Could not read a file:', error);
    // What is drawn already only has to be looked at again.
    const stop = isHere
      ? afterOpening(() => void fetch().catch(report))
      : void fetch().catch(report);
    return () => {
      isOpen = false;
      stop?.();
    };
  }, [id, isCurrent, isHere, backOnlineAt]);

  return {
    attachment,
    address,
    isGone: isGone && !isHere,
    isAskedFor: wasAskedFor,
  };
}
