import { useEffect, useState } from 'react';

import type { Attachment } from '../../../database/records';
import { ensureAttachmentCached } from '../../../media/attachmentCache';
import { files } from '../../../platform/files';

/** Where a file can be drawn from; null until it is on this phone. */
export function useKeptFile(attachment: Attachment | undefined): string | null {
  const [address, setAddress] = useState<string | null>(null);
  useEffect(() => {
    if (!attachment) return;
    let isCurrent = true;
    void (async () => {
      const uri = await ensureAttachmentCached(attachment);
      const found = uri && (await files.viewAddressAsync(uri));
      if (isCurrent) setAddress(found);
    })();
    return () => {
      isCurrent = false;
    };
  }, [attachment]);
  return address;
}
