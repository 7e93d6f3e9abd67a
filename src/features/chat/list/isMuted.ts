import type { ConversationPreview } from '../../../database/records';

/** A time that has passed mutes no more. */
export const isMuted = (
  { mutedUntil }: ConversationPreview,
  now = Date.now(),
): boolean => mutedUntil !== null && Date.parse(mutedUntil) > now;
