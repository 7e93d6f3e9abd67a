import { useIsFocused } from 'expo-router';
import { useEffect } from 'react';

import type { ConversationPreview } from '../../../database/records';
import { appState } from '../../../platform/appState';
import { serverNow } from '../../../services/serverClock';
import {
  NEXT_REPORT_MS,
  refreshLastSeen,
  useOnlineStore,
} from '../../../sync/presence';

/** As many as a phone shows. */
const TOP = 8;
const LOOK_EVERY_MS = 5_000;

/** By person: when there may be news. */
const dueAt = new Map<string, number>();

async function ask(userId: string): Promise<void> {
  const now = serverNow().getTime();
  if (now < (dueAt.get(userId) ?? 0)) return;
  dueAt.set(userId, now + NEXT_REPORT_MS);
  await refreshLastSeen(userId);
  const { serverSeenAt } = useOnlineStore.getState().byUser[userId] ?? {};
  const next = Date.parse(serverSeenAt ?? '') + NEXT_REPORT_MS;
  if (next > now) dueAt.set(userId, next);
}

/** Asks about the people at the top for as long as somebody sees the list. */
export function useWhoIsOnline(chats: ConversationPreview[]): void {
  const isFocused = useIsFocused();
  const people = chats
    .slice(0, TOP)
    .flatMap(({ peerUserId }) => peerUserId ?? [])
    .join();
  useEffect(() => {
    if (!isFocused || people === '') return;
    const look = () => {
      if (appState.current() !== 'active') return;
      for (const userId of people.split(','))
        // Not known is shown as away.
        ask(userId).catch(() => undefined);
    };
    look();
    const timer = setInterval(look, LOOK_EVERY_MS);
    return () => clearInterval(timer);
  }, [isFocused, people]);
}
