import { upsertLocalConversations } from '../database/dao/conversationsDao';
import {
  type RemoteConversation,
  remoteConversation,
  remoteMember,
  remoteMessage,
  type RemoteMessage,
  remoteReaction,
  remoteReceipt,
} from '../services/backendRows';
import {
  type RealtimeEvent,
  RealtimeManager,
  type RealtimeRow,
} from '../services/RealtimeManager';
import { coalesced } from '../utils/coalesced';
import { restInFront } from '../utils/restInFront';
import { chatsChanged } from '../services/chatChanges';
import { signedInUserId } from '../services/signedInUser';
import { welcomeMessages } from './arrivals';
import { followEndedAccounts } from './endedAccounts';
import { applyMembershipChanges, type MembershipChange } from './groupMembers';
import { inBursts } from './inBursts';
import { noteAnnounced, noteNamed, noteUnannounced } from './missedMessages';
import { applyFileEvent } from './receivedFiles';
import { storeReceivedMessages } from './receivedMessages';
import { applyReactionEvents, type ReactionEvent } from './reactions';
import { applyReceiptEvent } from './receipts';

/** What follows from messages is seen by others only. */
const WELCOME_REST_MS = 1_000;

const report = (what: string) => (error: unknown) =>
  console.warn(`[sync] Could not store ${what}:`, error);

function applyReceipt(row: RealtimeRow): void {
  const receipt = remoteReceipt.read(row);
  if (!receipt) return;
  noteNamed(receipt.message_id);
  applyReceiptEvent(receipt).catch(report('a receipt'));
}

const storeReaction = inBursts<ReactionEvent>(
  applyReactionEvents,
  report('reactions'),
);

function applyReaction(row: unknown, kind: ReactionEvent['kind']): void {
  const reaction = remoteReaction.read(row);
  if (!reaction) return;
  noteNamed(reaction.message_id);
  storeReaction({ reaction, kind });
}

const storeChat = inBursts<RemoteConversation>(
  async (rows) => chatsChanged(await upsertLocalConversations(rows)),
  report('chats'),
);

const storeMember = inBursts<MembershipChange>(
  applyMembershipChanges,
  report('members'),
);

function applyFile(row: RealtimeRow): void {
  if (typeof row.message_id === 'string') noteNamed(row.message_id);
  const userId = signedInUserId();
  if (userId) applyFileEvent(row, userId).catch(report('a file'));
}

type MessageEvent = {
  type: 'message_insert' | 'message_update';
  row: RemoteMessage;
};

/**
 * Follows an open chat. While the account's inbox can't be joined, receipts,
 * reactions and files come only to whoever watches the chat itself.
 */
export const watchChat = (conversationId: string) =>
  RealtimeManager.subscribeToConversation(conversationId, (event) => {
    if (RealtimeManager.isInboxActive()) return;
    if (event.type === 'receipt') applyReceipt(event.row);
    if (event.type === 'reaction') applyReaction(event.row, event.eventKind);
    if (event.type === 'attachment') applyFile(event.row);
  });

/**
 * Stores what the server announces, whatever screen is open, and says which
 * chats changed. Where that fails, only a catch-up brings the messages again.
 * `untilMissedCame`: after a break, what was written before goes first.
 */
export function startLiveEvents(
  userId: string,
  {
    catchUp,
    untilMissedCame,
  }: { catchUp: () => void; untilMissedCame: () => Promise<void> },
): () => void {
  let stored: RemoteMessage[] = [];

  function onFailure(error: unknown): void {
    report('messages')(error);
    catchUp();
  }

  const welcomeStored = coalesced(async () => {
    const rows = stored;
    stored = [];
    // The next person on this phone doesn't meet who wrote to the last.
    if (signedInUserId() !== userId) return;
    await welcomeMessages(rows).catch(onFailure);
    await restInFront(WELCOME_REST_MS);
  });

  const storeMessage = inBursts<MessageEvent>(async (events) => {
    const rowsOf = (wanted: MessageEvent['type']) =>
      events.flatMap(({ type, row }) => (type === wanted ? row : []));
    const rows = events.map(({ row }) => row);
    await untilMissedCame();
    await noteUnannounced(rowsOf('message_update'));
    await storeReceivedMessages(rows, { userId });
    noteAnnounced(rowsOf('message_insert'));
    stored.push(...rows);
    void welcomeStored();
  }, onFailure);

  function onAccountEvent(event: RealtimeEvent): void {
    const { type, row } = event;
    if (type === 'message_insert' || type === 'message_update') {
      const message = remoteMessage.read(row);
      if (message) storeMessage({ type, row: message });
      if (message?.reply_to_message_id) noteNamed(message.reply_to_message_id);
    } else if (
      type === 'conversation_insert' ||
      type === 'conversation_update'
    ) {
      const chat = remoteConversation.read(row);
      if (chat) storeChat(chat);
    } else if (type === 'membership_change') {
      const member = remoteMember.read(row);
      if (member) storeMember({ member, hasLeft: event.hasLeft });
    }
    // A group that the account was added to has a past.
    if (type === 'conversation_insert') catchUp();
  }

  const stops = [
    RealtimeManager.subscribeToAccount(userId, onAccountEvent),
    RealtimeManager.subscribeToInboxEvent('receipt', applyReceipt),
    RealtimeManager.subscribeToInboxEvent('reaction', ({ op, row }) =>
      applyReaction(row, op === 'DELETE' ? 'DELETE' : 'INSERT'),
    ),
    RealtimeManager.subscribeToInboxEvent('attachment', applyFile),
    followEndedAccounts(),
  ];
  return () => stops.forEach((stop) => stop());
}
