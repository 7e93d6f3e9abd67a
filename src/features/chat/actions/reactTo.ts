import { toggleReaction } from '../../../sync/reactions';
import type { OpenChat } from '../conversation/openChat';

/** Adds a reaction or takes it back. One that the server refuses goes again. */
export function reactTo(
  { id, ownUserId }: OpenChat,
  messageId: string,
  emoji: string,
): void {
  toggleReaction(messageId, id, ownUserId, emoji).catch((error: unknown) =>
    console.warn('[Conversation] Reaction refused:', error),
  );
}
