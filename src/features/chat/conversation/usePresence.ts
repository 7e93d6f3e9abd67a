import { useCallback, useEffect, useRef } from 'react';

import {
  type PresenceHandle,
  RealtimeManager,
} from '../../../services/RealtimeManager';
import { supabase } from '../../../services/supabase';
import { useNetworkStore } from '../../../store/networkStore';
import { useOnlineStore, useTypingStore } from '../../../sync/presence';
import type { TypingState } from '../../../services/presenceChannels';
import { afterOpening } from './afterOpening';

/**
 * Hears who is here and who writes, and says the same of this person as far as
 * they allow it. Returns what tells the others about writing.
 */
export function usePresence(
  conversationId: string,
  userId: string,
): (state: TypingState) => void {
  const handle = useRef<PresenceHandle | null>(null);

  useEffect(
    () =>
      afterOpening(() => {
        const { setTypingState, clearConversation } = useTypingStore.getState();
        const channel = RealtimeManager.subscribeToPresence(
          conversationId,
          userId,
          {
            onTyping({ userId: typist, state }) {
              // Another phone of this account.
              if (typist !== userId)
                setTypingState(conversationId, typist, state);
            },
            onPresence: (present) =>
              useOnlineStore
                .getState()
                .applyPresenceSync(Object.keys(present), userId),
          },
        );
        handle.current = channel;
        return () => {
          handle.current = null;
          channel.unsubscribe();
          clearConversation(conversationId);
        };
      }),
    [conversationId, userId],
  );

  const backOnlineAt = useNetworkStore((state) => state.backOnlineAt);
  useEffect(
    () =>
      afterOpening(() => {
        const channel = handle.current;
        void supabase
          .rpc('should_share_presence', { target_conversation: conversationId })
          .then(({ data }) => {
            if (data === true && channel === handle.current) channel?.track();
          });
      }),
    [conversationId, backOnlineAt],
  );

  return useCallback((state) => handle.current?.sendTyping(state), []);
}
