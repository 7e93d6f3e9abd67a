import { useCallback, useEffect, useRef } from 'react';

import { useIsTouched } from '../../../platform/touched';
import {
  type PresenceHandle,
  RealtimeManager,
} from '../../../services/RealtimeManager';
import { supabase } from '../../../services/supabase';
import { useNetworkStore } from '../../../store/networkStore';
import {
  applyPresence,
  applyTyping,
  useTypingStore,
} from '../../../sync/presence';
import type { TypingState } from '../../../services/ownTyping';
import { useKnownBlocks } from '../../people/blockService';
import { afterOpening } from '../openChat/afterOpening';
import type { OpenChat } from '../openChat/openChat';

/**
 * Hears who is here and who writes, and says the same of this person as far as
 * they allow it. Returns what tells the others about writing.
 */
export function usePresence({
  id,
  ownUserId,
}: OpenChat): (state: TypingState) => void {
  const handle = useRef<PresenceHandle | null>(null);

  useEffect(
    () =>
      afterOpening(() => {
        const { clearConversation } = useTypingStore.getState();
        const channel = RealtimeManager.subscribeToPresence(id, ownUserId, {
          onTyping: (payload) =>
            void applyTyping(id, payload).catch(() => undefined),
          onPresence: (present) =>
            // Nobody shows as online then.
            void applyPresence(
              id,
              present && Object.keys(present),
              ownUserId,
            ).catch(() => undefined),
        });
        handle.current = channel;
        return () => {
          handle.current = null;
          // What was begun waits as a draft.
          channel.sendTyping('idle');
          channel.unsubscribe();
          clearConversation(id);
        };
      }),
    [id, ownUserId],
  );

  const backOnlineAt = useNetworkStore((state) => state.backOnlineAt);
  // Whoever is unblocked while the chat is open sees the user here again.
  const blocked = useKnownBlocks(
    (blocks) => Object.values(blocks).filter(Boolean).length,
  );
  const isTouched = useIsTouched();
  useEffect(() => {
    if (!isTouched) return;
    return afterOpening(() => {
      const channel = handle.current;
      void supabase
        .rpc('should_share_presence', { target_conversation: id })
        .then(({ data }) => {
          if (data === true && channel === handle.current) channel?.track();
        });
    });
  }, [id, backOnlineAt, blocked, isTouched]);

  return useCallback((state) => handle.current?.sendTyping(state), []);
}
