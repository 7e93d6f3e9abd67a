import type { MessageType } from '../database/records';
import { keptUntilSignOut } from '../services/keptUntilSignOut';
import { requireUserId } from '../services/signedInUser';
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

const senderContext = keptUntilSignOut(async (): Promise<SenderContext> => {
  const userId = requireUserId();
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
  const error = settings.error ?? profile.error;
  if (error) throw new Error(error.message, { cause: error });
  return {
    name: profile.data?.display_name ?? undefined,
    showPreview: settings.data?.notifications?.preview !== false,
  };
});

/** The next push asks anew. */
export const resetSenderPushContext = senderContext.forget;

/** While that can't be asked, somebody who wants no previews must get none. */
const UNKNOWN: SenderContext = { name: undefined, showPreview: false };

/** Wakes the other members' phones for a message that the server has. */
export async function notifyRecipients(
  conversationId: string,
  messageType: MessageType,
  messageId: string,
): Promise<void> {
  try {
    const { name, showPreview } = await senderContext
      .get()
      .catch(() => UNKNOWN);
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
