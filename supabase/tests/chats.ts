import { randomUUID } from 'node:crypto';

import { done, type Person } from '../../test/people';

export const openChat = (me: Person, other: Person): Promise<string> =>
  done(me.client.rpc('create_direct_conversation', { other_user: other.id }));

const message = (sender: Person, conversation_id: string) => ({
  client_message_id: randomUUID(),
  conversation_id,
  content: 'Hello',
  ciphertext: null,
  message_type: 'text',
  reply_to_message_id: null,
  encryption_version: 0,
  key_epoch: 0,
  sender_id: sender.id,
});

/** A message as a phone sends it; `fields` replace what it says. */
export const write = (
  sender: Person,
  conversation_id: string,
  fields: object = {},
) =>
  sender.client
    .from('messages')
    .insert({ ...message(sender, conversation_id), ...fields })
    .select('id, created_at')
    .single();

/** One for each of these chats with a single request, as no phone does it. */
export const writeMany = (sender: Person, chats: string[]) =>
  sender.client
    .from('messages')
    .insert(chats.map((chat) => message(sender, chat)))
    .select('id');

/** How a call was, as a phone reports it. */
export const callReport = (conversation_id: string) => ({
  id: randomUUID(),
  conversation_id,
  call_type: 'video',
  direction: 'outgoing',
  duration_seconds: 65,
  avg_rtt_ms: 48,
  max_rtt_ms: 130,
  avg_loss_pct: 0.4,
  max_loss_pct: 2.1,
  jitter_ms: null,
  poor_pct: 0,
  reconnects: 1,
  video_freezes: 0,
  video_freeze_seconds: 0,
  avg_fps: 29.8,
  avg_height: 720,
  relayed: false,
  network: 'WIFI',
  app_version: '1.0.0',
});

type Message = {
  id: string;
  sender_id: string;
  message_type: string;
  content: string | null;
  created_at: string;
  edited_at: string | null;
  deleted_at: string | null;
  expires_at: string | null;
};

export const readChat = (
  reader: Person,
  conversation: string,
): Promise<Message[]> =>
  done(
    reader.client
      .from('messages')
      .select('*')
      .eq('conversation_id', conversation)
      .order('created_at'),
  );

/** What the server itself wrote into a chat. */
export async function readNotices(reader: Person, conversation: string) {
  const messages = await readChat(reader, conversation);
  return messages
    .filter(({ message_type }) => message_type === 'system')
    .map(({ content }) => JSON.parse(content ?? '') as object);
}
