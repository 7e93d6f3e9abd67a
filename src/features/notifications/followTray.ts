import { appState } from '../../platform/appState';
import { onChatsChanged } from '../../services/chatChanges';
import { signedInUserId } from '../../services/signedInUser';
import { isAppInFront, onChatFocused } from '../chat/visibleChat';
import { mayStandInTray, refreshChatInTray } from './messageNotifications';
import { clearTray, emptyTrayOf } from './tray';

const report = (error: unknown) =>
  console.warn('[tray] Could not tidy the notifications:', error);

/**
 * Keeps the tray from telling what the person knows already, until the returned
 * function is called. After a sign-out nothing of the account is left there.
 */
export function followTray(userId: string): () => void {
  function clear(): void {
    if (isAppInFront()) clearTray(userId).catch(report);
  }
  function refresh(conversationId: string): void {
    if (mayStandInTray(conversationId))
      refreshChatInTray(conversationId).catch(report);
  }

  clear();
  const stops = [
    appState.onChange(clear),
    onChatsChanged((changed) => changed.forEach(refresh)),
    onChatFocused(refresh),
  ];
  return () => {
    stops.forEach((stop) => stop());
    if (signedInUserId() !== userId) emptyTrayOf(userId).catch(report);
  };
}
