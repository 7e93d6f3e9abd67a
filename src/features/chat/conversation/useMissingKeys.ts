import { useEffect } from 'react';

import { lockedState } from '../../../crypto/placeholders';
import { SessionKeyService } from '../../../crypto/SessionKeyService';
import { repeatEvery } from '../../../utils/repeatEvery';
import type { OpenChat } from '../openChat/openChat';

const LOOK_EVERY_MS = 2_000;

/**
 * Somebody looks at messages that can't be opened: their keys are looked for
 * until they are here. What comes is announced like any change of the chat.
 */
export function useMissingKeys(
  { id, feed }: OpenChat,
  isVisible: boolean,
): void {
  useEffect(() => {
    if (!isVisible) return;
    return repeatEvery(LOOK_EVERY_MS, async () => {
      const sealed = feed.store
        .getState()
        .messages.filter((message) => lockedState(message) === 'waiting');
      for (const epoch of new Set(sealed.map(({ keyEpoch }) => keyEpoch)))
        // Not readable at the moment: the next look may find it so.
        await SessionKeyService.getLocalSessionKey(id, epoch).catch(() => null);
    });
  }, [id, feed, isVisible]);
}
