import { getLocalConversation } from '../../../database/dao/conversationsDao';
import type { Attachment, Message } from '../../../database/records';
import { chatsChanged } from '../../../services/chatChanges';
import { signedInUserId } from '../../../services/signedInUser';
import { listWaitingHistories } from '../../../sync/importedMessages';
import { getMessagesByIds } from '../../../sync/messageStore';
import { coalesced } from '../../../utils/coalesced';
import { importHistoryAttachment } from '../../import/chatImport';
import { isContact } from '../../people/contactsService';

type Chat = { id: string; ownUserId: string };

/**
 * A stranger could put words into a person's mouth, on that person's own side:
 * what they send waits for a tap.
 */
async function mayComeIn(
  { id, ownUserId }: Chat,
  { senderId }: Message,
): Promise<boolean> {
  if (senderId === ownUserId) return true;
  const chat = await getLocalConversation(id);
  if (chat?.kind !== 'direct') return chat?.kind === 'group';
  return isContact(senderId).catch(() => false);
}

/** Brings in the old messages that came with cards, one card after another. */
export function createTakingIn(chat: Chat) {
  let isOpen = true;

  async function takeWaiting(): Promise<void> {
    const waiting = await listWaitingHistories(chat.id);
    if (waiting.length === 0) return;
    const cards = await getMessagesByIds(
      waiting.map(({ messageId }) => messageId),
    );
    for (const attachment of waiting) {
      const card = cards.get(attachment.messageId);
      if (!card || !(await mayComeIn(chat, card))) continue;
      if (!isOpen) return;
      await takeIn(attachment, card, chat.ownUserId);
    }
  }

  return {
    takeWaiting: coalesced(takeWaiting),
    /** Somebody is in the chat. Returns what notes that they left it. */
    enter() {
      isOpen = true;
      return () => {
        isOpen = false;
      };
    },
  };
}

/** `force`: the person has tapped the card. */
async function takeIn(
  attachment: Attachment,
  card: Message,
  ownUserId: string,
  options?: { force: boolean },
): Promise<void> {
  try {
    await importHistoryAttachment(attachment, card, ownUserId, options);
    chatsChanged([card.conversationId]);
  } catch (error) {
    console.warn('[import] Could not read a chat history file:', error);
  }
}

/** What a card brings, because the person has tapped it. */
export async function openMovedChat(
  attachment: Attachment,
  card: Message,
): Promise<void> {
  const ownUserId = signedInUserId();
  if (ownUserId) await takeIn(attachment, card, ownUserId, { force: true });
}
