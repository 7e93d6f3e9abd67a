import { useEffect, useState } from 'react';

import type { Attachment } from '../../../database/records';
import {
  ensureAttachmentCached,
  isAskedFor,
  isAttachmentFileGone,
  isFetchFutile,
  useAttachmentAddress,
} from '../../../media/attachmentCache';
import { getAttachmentById } from '../../../media/attachmentStore';
import { mayAutoDownload } from '../../../media/autoDownload';
import { useNetworkStore } from '../../../store/networkStore';
import { retryDelay } from '../../../utils/retryDelay';
import { reuseValue } from '../../../utils/reuse';
import { afterOpening } from '../openChat/afterOpening';

export type PageFile = {
  /** Undefined until it was read. */
  attachment: Attachment | undefined;
  /** What can be drawn; null until the file is here. */
  address: string | null;
  /** Nobody can bring it back this moment. */
  isGone: boolean;
  /** Phones that may have it were asked to. */
  isAskedFor: boolean;
  /** It is damaged, or this phone has no room for it. */
  isFutile: boolean;
};

/** Before the first new try, and a little more before each further one. */
const PAUSE_MS = 5_000;

/**
 * The file of a page. One in view is fetched in any case, and again after a while
 * and when the network is back; a photo beside it where photos come by themselves.
 */
export function usePageFile(
  id: string,
  { known, isCurrent }: { known: Attachment | null; isCurrent: boolean },
): PageFile {
  const [attachment, setAttachment] = useState(known ?? undefined);
  const [isGone, setIsGone] = useState(false);
  const [wasAskedFor, setWasAskedFor] = useState(false);
  const [isFutile, setIsFutile] = useState(false);
  const address = useAttachmentAddress(attachment);
  const backOnlineAt = useNetworkStore((state) => state.backOnlineAt);
  const isHere = address !== null;

  useEffect(() => {
    let isOpen = true;
    let failures = 0;
    let nextTry: ReturnType<typeof setTimeout> | undefined;
    async function read() {
      const row = await getAttachmentById(id);
      if (isOpen && row) setAttachment((shown) => reuseValue(shown, row));
      return row;
    }
    async function fetch() {
      const row = await read();
      if (!row || !isOpen || isHere || isFutile) return;
      const comesAlong =
        row.mimeType.startsWith('image/') && (await mayAutoDownload('photos'));
      if (!isCurrent && !comesAlong) return;
      const uri = await ensureAttachmentCached(row, { force: isCurrent });
      if (uri !== null || !isCurrent) return;
      const now = await read();
      if (!now || !isOpen) return;
      const hasGone = isAttachmentFileGone(now);
      setIsGone(hasGone);
      setWasAskedFor(isAskedFor(id));
      if (isFetchFutile(now)) return setIsFutile(true);
      if (hasGone) return;
      nextTry = setTimeout(start, PAUSE_MS + retryDelay(failures));
      failures += 1;
    }
    const report = (error: unknown) =>
      console.warn('[MediaViewer] Could not read a file:', error);
    const start = () => void fetch().catch(report);
    // What is drawn already only has to be looked at again.
    const stop = isHere ? afterOpening(start) : start();
    return () => {
      isOpen = false;
      clearTimeout(nextTry);
      stop?.();
    };
  }, [id, isCurrent, isHere, isFutile, backOnlineAt]);

  return {
    attachment,
    address,
    isGone: isGone && !isHere,
    isAskedFor: wasAskedFor,
    isFutile: isFutile && !isHere,
  };
}
