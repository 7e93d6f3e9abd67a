import { supabase } from '../services/supabase';

/**
 * Has the other members' phones told of a message that the server has. It does so
 * by itself a little later when nobody asks.
 */
export async function notifyRecipients(messageId: string): Promise<void> {
  try {
    const { error } = await supabase.functions.invoke('push-notify', {
      body: { kind: 'message', messageId },
    });
    if (error) throw error;
  } catch (error) {
    console.warn('[messageQueue] Push notify failed:', error);
  }
}
