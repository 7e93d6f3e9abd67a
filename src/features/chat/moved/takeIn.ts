import { create } from 'zustand';

import {
  readAttachment,
  readWaitingHistories,
} from '../../../database/dao/attachmentsDao';
import { getLocalConversation } from '../../../database/dao/conversationsDao';
import type { Attachment, Message } from '../../../database/records';
import { t } from '../../../i18n';
import { isAskedFor } from '../../../media/attachmentCache';
import type { FetchLimits } from '../../../media/fetchFile';
import { chatsChanged } from '../../../services/chatChanges';
import { signedInUserId } from '../../../services/signedInUser';
import { showToast } from '../../../store/toasts';
import { getMessagesByIds } from '../../../sync/messageStore';
import { coalesced } from '../../../utils/coalesced';
import { importHistoryAttachment } from '../../import/chatImport';
import { isContact } from '../../people/contactsService';
import { withinAllowance } from './allowance';

/** Cards whose old messages are being fetched or stored, by their client ids. */
export const useComing = create<Record<string, boolean>>()(() => ({}));

type Chat = { id: string; ownUserId: string };

/**
 * Whose old messages come in by themselves. A stranger could put words into a
 * person's mouth, on that person's own side: what they send waits for a tap.
 */
async function findTrusted(
  { id, ownUserId }: Chat,
  senders: string[],
): Promise<string[]> {
  const chat = await getLocalConversation(id);
  if (chat?.kind === 'group') return senders;
  const peer = senders.find((sender) => sender !== ownUserId);
  const isKnown = peer && (await isContact(peer).catch(() => false));
  return isKnown ? senders : [ownUserId];
}

/** Brings in the old messages that came with cards, one card after another. */
export function createTakingIn(chat: Chat) {
  let isOpen = true;

  async function takeWaiting(): Promise<void> {
    const waiting = await readWaitingHistories(chat.id);
    if (waiting.length === 0) return;
    const senders = new Set(waiting.map(({ senderId }) => senderId));
    const trusted = await findTrusted(chat, [...senders]);
    for (const { id, messageId, senderId } of waiting) {
      if (!trusted.includes(senderId)) continue;
      if (!isOpen) return;
      const attachment = await readAttachment(id);
      const card = (await getMessagesByIds([messageId])).get(messageId);
      // One that was sent meanwhile has other ids, and its turn comes again.
      if (!attachment || !card) continue;
      const take = (limits?: FetchLimits) =>
        takeIn(attachment, card, chat.ownUserId, limits);
      if (senderId === chat.ownUserId || attachment.localUri !== null)
        await take();
      else await withinAllowance(senderId, attachment.byteSize, take);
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
  options?: FetchLimits & { force?: boolean },
): Promise<void> {
  const { clientMessageId } = card;
  useComing.setState({ [clientMessageId]: true });
  try {
    await importHistoryAttachment(attachment, card, ownUserId, options);
    chatsChanged([card.conversationId]);
  } catch (error) {
    console.warn('[import] Could not read a chat history file:', error);
  } finally {
    useComing.setState({ [clientMessageId]: false });
  }
}

/** What a card brings, because the person has tapped it. */
export async function openMovedChat(
  attachment: Attachment,
  card: Message,
): Promise<void> {
  const ownUserId = signedInUserId();
  if (!ownUserId) return;
  await takeIn(attachment, card, ownUserId, { force: true });
  const waiting = await readWaitingHistories(card.conversationId);
  if (waiting.some(({ id }) => id === attachment.id))
    showToast(
      isAskedFor(attachment.id)
        ? t('bubble', 'askedFor')
        : t('chat', 'openFileFailed'),
    );
}
