import { lockedState } from '../../../crypto/placeholders';
import { requireUserId } from '../../../services/signedInUser';
import { getNewestTexts } from '../../../sync/messageStore';
import { readWritersOf, useWritersStore } from '../../../sync/writers';
import type { NameOf } from '../openChat/useChatDetails';
import { writtenText } from '../text/writtenText';

/** Names that would speak for the person who asks, also with words after a colon. */
const MINE = /^[^\p{L}]*me[^\p{L}]*(:|$)/iu;

/**
 * What was written last in a chat, the oldest first, and by whom. It reads all
 * that this phone has, also what nobody has scrolled to yet.
 */
export async function readTranscript(
  conversationId: string,
  nameOf: NameOf,
  most: number,
): Promise<string[]> {
  const ownUserId = requireUserId();
  const newest = await getNewestTexts(conversationId, most);
  const texts = newest.filter(
    (message) => writtenText(message).trim() && !lockedState(message),
  );
  await readWritersOf(texts);
  const writers = useWritersStore.getState();
  // The assistant reads English best.
  const writerOf = (userId: string) => {
    if (userId === ownUserId) return 'Me';
    const name = nameOf(userId) ?? writers[userId]?.name;
    return name && !MINE.test(name) ? name : 'Them';
  };
  return texts
    .map((message) => `${writerOf(message.senderId)}: ${writtenText(message)}`)
    .reverse();
}
