import { supabase } from '../services/supabase';
import type { Call } from './callState';

/**
 * Wakes the other phone, or lets it rest again. It may have heard already, so nobody
 * waits for this.
 */
export function askForPush(
  kind: 'call' | 'call_cancel',
  { peer, callId }: Call,
): void {
  supabase.functions
    .invoke('push-notify', {
      body: { kind, conversationId: peer.conversationId, invitationId: callId },
    })
    .catch(() => undefined);
}
