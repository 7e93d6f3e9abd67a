import {
  listChatsWithEnded,
  nextLifetimeEnd,
  purgeExpiredMessagesLocally,
} from '../database/dao/messageRemovalDao';
import type { Message } from '../database/records';
import { appState } from '../platform/appState';
import { chatsChanged, onChatsChanged } from '../services/chatChanges';
import { knowsServerTime, serverNow } from '../services/serverClock';
import { coalesced } from '../utils/coalesced';
import { forgetCachedChat } from './openChatCache';

/** A timer stands still while the phone sleeps, and can't wait for a month. */
const LONGEST_WAIT_MS = 600_000;
/** What comes in a burst is looked at together. */
const SETTLING_MS = 500;

/** Its time has ended, though a screen may still hold it. */
export const isOver = ({ expiresAt }: Message): boolean =>
  expiresAt !== null && expiresAt <= serverNow().toISOString();

function takeFromScreens(chats: string[]): void {
  chats.forEach(forgetCachedChat);
  chatsChanged(chats);
}

/**
 * False while only the phone's clock is known: a wrong one must not delete what
 * is still to be read.
 */
export async function purgeExpired(): Promise<boolean> {
  if (!knowsServerTime()) return false;
  takeFromScreens(await purgeExpiredMessagesLocally(serverNow().toISOString()));
  return true;
}

/**
 * Takes messages from every screen when their time ends, until the returned
 * function is called.
 */
export function watchLifetimes(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let dueAt = Infinity;
  let isStopped = false;
  /** All that ended before is gone from the screens. */
  let endedBefore = serverNow().toISOString();

  function lookWithin(ms: number): void {
    const at = performance.now() + ms;
    if (isStopped || at >= dueAt) return;
    clearTimeout(timer);
    dueAt = at;
    timer = setTimeout(() => {
      dueAt = Infinity;
      look().catch((error: unknown) => {
        console.warn('[sync] Could not look for expired messages:', error);
        lookWithin(LONGEST_WAIT_MS);
      });
    }, ms);
  }

  const look = coalesced(async () => {
    const now = serverNow();
    // The end of a message may be learned only after it.
    const since = knowsServerTime() ? '' : endedBefore;
    const ended = await listChatsWithEnded(since, now.toISOString());
    if (ended.length > 0 && !(await purgeExpired())) takeFromScreens(ended);
    endedBefore = now.toISOString();
    const next = await nextLifetimeEnd(endedBefore);
    const wait = next === null ? Infinity : Date.parse(next) - now.getTime();
    lookWithin(Math.min(wait, LONGEST_WAIT_MS));
  });

  lookWithin(0);
  const stops = [
    onChatsChanged(() => lookWithin(SETTLING_MS)),
    appState.onChange(() => lookWithin(0)),
  ];
  return () => {
    isStopped = true;
    clearTimeout(timer);
    stops.forEach((stop) => stop());
  };
}
