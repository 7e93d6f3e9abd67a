import type { MessageType } from '../database/records';
import { supabase } from '../services/supabase';

/** Never the text: a push passes through others' hands. */
const LABELS: Record<MessageType, string | undefined> = {
  text: 'New message',
  image: '📷 Photo',
  video: '🎥 Video',
  voice: '🎤 Voice message',
  view_once_image: '📷 View once photo',
  view_once_voice: '🎤 View once voice message',
  document: '📄 Document',
  location: '📍 Location',
  gif: 'GIF',
  sticker: 'Sticker',
  checklist: '✅ To-do list',
  game: '🎮 X-O game',
  poll: 'Poll',
  event: 'Event',
  system: undefined,
};

type SenderContext = { name: string | undefined; showPreview: boolean };
let senderContext: SenderContext | null = null;

/** Name and settings belong to the account that was signed in. */
export function resetSenderPushContext(): void {
  senderContext = null;
}

async function getSenderPushContext(userId: string): Promise<SenderContext> {
  if (senderContext) return senderContext;
  const [settings, profile] = await Promise.all([
    supabase
      .from('user_settings')
      .select('notifications')
      .eq('user_id', userId)
      .maybeSingle(),
    supabase
      .from('profiles')
      .select('display_name')
      .eq('id', userId)
      .maybeSingle(),
  ]);
  senderContext = {
    name: profile.data?.display_name ?? undefined,
    showPreview: settings.data?.notifications?.preview !== false,
  };
  return senderContext;
}

/** Wakes the other members' phones for a message that the server has. */
export async function notifyRecipients(
  conversationId: string,
  messageType: MessageType,
  { messageId, senderId }: { messageId: string; senderId: string },
): Promise<void> {
  try {
    const { name, showPreview } = await getSenderPushContext(senderId);
    const { error } = await supabase.functions.invoke('push-notify', {
      body: {
        kind: 'message',
        conversationId,
        messageId,
        senderName: name,
        preview: showPreview ? LABELS[messageType] : undefined,
      },
    });
    if (error) throw error;
  } catch (error) {
    console.warn('[messageQueue] Push notify failed:', error);
  }
}
