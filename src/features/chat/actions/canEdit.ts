import type {
  Conversation,
  GroupRole,
  Message,
} from '../../../database/records';
import { hasLeft } from './messageActions';

type Chat = {
  /** Null while it isn't known. */
  rules: Pick<Conversation, 'adminsOnlySend' | 'slowModeSeconds'> | null;
  /** Of who wrote the message. */
  role: GroupRole;
  /** The newest first. */
  messages: readonly Message[];
  /** There are newer ones than these. */
  hasNewer: boolean;
};

/**
 * Whether the server would take another text for an own message: in slow mode for
 * the newest of its kind, where only admins write for none of a member's.
 */
export function canEdit(
  { id, senderId, messageType }: Message,
  { rules, role, messages, hasNewer }: Chat,
): boolean {
  if (!rules || role !== 'member') return true;
  if (rules.adminsOnlySend) return false;
  if (rules.slowModeSeconds === 0) return true;
  const newest = messages.find(
    (other) =>
      other.senderId === senderId &&
      other.messageType === messageType &&
      !other.imported &&
      hasLeft(other),
  );
  return !hasNewer && newest?.id === id;
}
