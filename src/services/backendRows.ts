import { isPreview } from '../utils/isPreview';
import {
  flag,
  name,
  nullable,
  number,
  numberOr,
  numbers,
  oneOf,
  type Row,
  rowShape,
  text,
} from '../utils/rowShape';

export const remoteProfile = rowShape('profile', {
  id: text,
  username: nullable(text),
  display_name: nullable(name),
  avatar_url: nullable(text),
  bio: nullable(text),
  verified_at: nullable(text),
  created_at: text,
  updated_at: text,
});
export type RemoteProfile = Row<typeof remoteProfile>;

export type Profile = {
  id: string;
  username: string;
  displayName: string;
  avatarUrl: string | null;
  bio: string | null;
  createdAt: string;
  updatedAt: string;
};

/** Names are empty until the account has been set up. */
export const rowToProfile = (row: RemoteProfile): Profile => ({
  id: row.id,
  username: row.username ?? '',
  displayName: row.display_name ?? '',
  avatarUrl: row.avatar_url,
  bio: row.bio,
  createdAt: row.created_at,
  updatedAt: row.updated_at,
});

export const remoteConversation = rowShape('conversation', {
  id: text,
  kind: oneOf('direct', 'group'),
  title: nullable(name),
  avatar_url: nullable(text),
  description: nullable(text),
  created_by: text,
  admins_only_send: flag,
  disappearing_seconds: nullable(number),
  slow_mode_seconds: numberOr(0),
  encryption_version: numberOr(0),
  current_epoch: numberOr(0),
  created_at: text,
  updated_at: text,
});
export type RemoteConversation = Row<typeof remoteConversation>;

export const remoteMember = rowShape('group member', {
  conversation_id: text,
  user_id: text,
  role: oneOf('owner', 'admin', 'member'),
  joined_at: text,
});
export type RemoteMember = Row<typeof remoteMember>;

export const remoteMessage = rowShape('message', {
  id: text,
  client_message_id: text,
  conversation_id: text,
  sender_id: text,
  // Newer releases may send types that this one doesn't know.
  message_type: text,
  content: nullable(text),
  ciphertext: nullable(text),
  encryption_version: numberOr(0),
  key_epoch: numberOr(0),
  reply_to_message_id: nullable(text),
  edited_at: nullable(text),
  deleted_at: nullable(text),
  expires_at: nullable(text),
  created_at: text,
});
export type RemoteMessage = Row<typeof remoteMessage>;

/** Sealed, or a small JPEG; the file comes also without one. */
function preview(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  if (value.startsWith('enc1:')) return value;
  const base64 = value.replace(/\s+/g, '');
  return isPreview(base64) ? base64 : null;
}

export const remoteAttachment = rowShape('file', {
  id: text,
  message_id: text,
  conversation_id: text,
  storage_bucket: text,
  storage_path: text,
  mime_type: text,
  byte_size: number,
  duration_ms: nullable(number),
  width: nullable(number),
  height: nullable(number),
  waveform: nullable(numbers),
  thumbnail: preview,
  file_name: nullable(text),
  cipher_nonce: nullable(text),
  encryption_version: numberOr(0),
  key_epoch: nullable(number),
  cipher_chunk_bytes: nullable(number),
  part_count: numberOr(1),
  storage_deleted_at: nullable(text),
  digest: nullable(text),
});
export type RemoteAttachment = Row<typeof remoteAttachment>;

export const remoteReceipt = rowShape('receipt', {
  message_id: text,
  user_id: text,
  delivered_at: nullable(text),
  read_at: nullable(text),
});
export type RemoteReceipt = Row<typeof remoteReceipt>;

export const remoteReaction = rowShape('reaction', {
  message_id: text,
  user_id: text,
  conversation_id: text,
  emoji: text,
  // What is announced comes without it.
  created_at: nullable(text),
});
