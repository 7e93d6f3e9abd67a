import { notifications } from '../../platform/notifications';
import type {
  Presentation,
  ShownNotification,
} from '../../platform/notifications.types';
import { otherAccounts } from '../../services/accountSlots';
import { beforeSwitch } from '../../services/accountSwitch';
import { onChatsChanged } from '../../services/chatChanges';
import { type PushRecord, trayDataOf } from '../../services/pushRecords';
import { signedInUserId } from '../../services/signedInUser';
import {
  getVisibleConversation,
  isAppInFront,
  onAppInFront,
  onChatFocused,
} from '../../services/visibleChat';
import { coalesced } from '../../utils/coalesced';
import { restInFront } from '../../utils/restInFront';
import { LOGIN_ALERT } from './loginAlert';
import { mayStandInTray, refreshChatInTray } from './messageNotifications';
import { endAnswers } from './otherAccounts';
import { clearTray, emptyTray, isOfChat } from './tray';

const REST_MS = 2_000;

const report = (error: unknown) =>
  console.warn('[tray] Could not tidy the notifications:', error);

/** It may have left while the page was closed, and its reminders go only now. */
function isOfLeftAccount({ kind, recipientId }: PushRecord): boolean {
  if (recipientId === undefined || kind === LOGIN_ALERT) return false;
  return (
    recipientId !== signedInUserId() &&
    !otherAccounts().some(({ userId }) => userId === recipientId)
  );
}

/** While the application is in front, nothing appears that nobody speaks for. */
function present(shown: ShownNotification): Presentation {
  const record = trayDataOf(shown);
  const visible = getVisibleConversation();
  const isSeen =
    record.kind === 'call' || record.kind === 'group_call'
      ? record.recipientId === signedInUserId()
      : visible !== null && isOfChat(record, visible);
  const isNews = !isSeen && !isOfLeftAccount(record);
  return { banner: isNews, list: isNews, sound: isNews, badge: isNews };
}

/**
 * Keeps the tray from telling what the person knows already, until the returned
 * function is called. After a sign-out nothing of the account is left there.
 */
export function followTray(userId: string): () => void {
  function clear(): void {
    if (isAppInFront()) clearTray().catch(report);
  }
  function refresh(conversationId: string): void {
    if (mayStandInTray(conversationId))
      refreshChatInTray(conversationId).catch(report);
  }

  // The first is looked at at once, and what changes soon after it together.
  const changed = new Set<string>();
  const refreshChanged = coalesced(async () => {
    changed.forEach(refresh);
    changed.clear();
    await restInFront(REST_MS);
  });

  notifications.setHandler(present);
  clear();
  // One may have come just before the last account was left.
  endAnswers(userId).catch(report);
  const stops = [
    onAppInFront(clear),
    onChatsChanged((ids) => {
      ids.forEach((id) => changed.add(id));
      void refreshChanged();
    }),
    onChatFocused(refresh),
    beforeSwitch(() => endAnswers(null)),
  ];
  return () => {
    stops.forEach((stop) => stop());
    if (signedInUserId() !== userId) emptyTray().catch(report);
  };
}
