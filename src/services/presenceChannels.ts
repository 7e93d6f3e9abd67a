import type { RealtimeChannel } from '@supabase/supabase-js';

import { appState } from '../platform/appState';
import { useNetworkStore } from '../store/networkStore';
import { atMost } from '../utils/atMost';
import { isRefusal, LastingChannel } from './lastingChannel';
import { OwnTyping, TYPING_IDLE_MS, type TypingState } from './ownTyping';
import { isInRush, pauseUntilCalm } from './rush';

/** A message brings its chat to the top of the list for a whole group at once. */
const SPREAD_MS = 5_000;
/** What a break has ended comes back for a whole town at once. */
const SPREAD_AFTER_BREAK_MS = 120_000;
/** By then a phone has noticed what broke while it lay in a pocket. */
const TAKEN_UP_MS = 60_000;

export type TypingPayload = { userId: string; state: TypingState };
/** By user id: what each of that user's phones says of itself. */
export type PresenceState = Record<string, { online_at?: string }[]>;

export type PresenceHandlers = {
  onTyping?: (payload: TypingPayload) => void;
  /** Null when this isn't known any more: the channel was left or is lost. */
  onPresence?: (state: PresenceState | null) => void;
};

export type PresenceHandle = {
  sendTyping(state: TypingState): void;
  /** Shows the user as online in this chat until `unsubscribe`, while in front. */
  track(): void;
  unsubscribe(): void;
};

type PresenceEntry = {
  conversationId: string;
  userId: string;
  /** Null until its turn has come, and where the server keeps this phone out. */
  channel: LastingChannel | null;
  turn: ReturnType<typeof setTimeout> | undefined;
  /** The connection has ended since it was last joined. */
  isBroken: boolean;
  refCount: number;
  typingHandlers: Set<(payload: TypingPayload) => void>;
  presenceHandlers: Set<(state: PresenceState | null) => void>;
  typingTimers: Map<string, ReturnType<typeof setTimeout>>;
  /** Who shows the user here. */
  trackers: Set<PresenceHandle>;
  ownTyping: OwnTyping;
};

const entries = new Map<string, PresenceEntry>();
/** Each channel is one more that the server may refuse: messages come first. */
let mayJoin = false;

const channelOf = (conversationId: string) =>
  `conversation-presence:${conversationId}`;

function isTyping(payload: unknown): payload is TypingPayload {
  if (typeof payload !== 'object' || payload === null) return false;
  const { userId, state } = payload as Partial<TypingPayload>;
  return (
    typeof userId === 'string' &&
    (state === 'typing' || state === 'recording' || state === 'idle')
  );
}

/** Of more people who write at once nobody could read the names. */
const mayBegin = atMost(20);

/** Many may say it at once. */
function hearTyping(entry: PresenceEntry, payload: TypingPayload): void {
  const { userId, state } = payload;
  if (state !== 'idle' && !mayBegin()) return;
  const tell = (news: TypingPayload) =>
    [...entry.typingHandlers].forEach((handler) => handler(news));
  tell(payload);

  clearTimeout(entry.typingTimers.get(userId));
  entry.typingTimers.delete(userId);
  if (state === 'idle') return;
  const becomeIdle = () => {
    entry.typingTimers.delete(userId);
    tell({ userId, state: 'idle' });
  };
  entry.typingTimers.set(userId, setTimeout(becomeIdle, TYPING_IDLE_MS));
}

/** Nothing that can wait goes over a satellite link, and a hint can't wait. */
const openChannel = ({ channel }: PresenceEntry): RealtimeChannel | null =>
  useNetworkStore.getState().onSatellite ? null : (channel?.joined ?? null);

function showPresence(entry: PresenceEntry): void {
  if (entry.trackers.size === 0) return;
  if (appState.current() === 'active')
    void openChannel(entry)?.track({ online_at: new Date().toISOString() });
  else void entry.channel?.joined?.untrack();
}

let takenUpAt = -Infinity;

appState.onChange((visibility) => {
  entries.forEach(showPresence);
  if (visibility !== 'active') return;
  takenUpAt = performance.now();
  for (const entry of entries.values()) {
    if (entry.turn === undefined || isInRush()) continue;
    endTurn(entry);
    takeTurn(entry);
  }
});

function tellPresence(entry: PresenceEntry, state: PresenceState | null): void {
  [...entry.presenceHandlers].forEach((handler) => handler(state));
}

function endTurn(entry: PresenceEntry): void {
  clearTimeout(entry.turn);
  entry.turn = undefined;
}

function join(entry: PresenceEntry): void {
  endTurn(entry);
  entry.isBroken = false;
  const { conversationId, userId } = entry;
  entry.channel = new LastingChannel(channelOf(conversationId), {
    config: { private: true, presence: { key: userId } },
    listen: (channel) =>
      channel
        .on('broadcast', { event: 'typing' }, ({ payload }) => {
          // This phone hears itself, too, and has nobody to tell here.
          if (isTyping(payload) && payload.userId !== userId)
            hearTyping(entry, payload);
        })
        .on('presence', { event: 'sync' }, () =>
          tellPresence(entry, channel.presenceState()),
        ),
    // The server forgets who was there when a connection breaks.
    onJoined: () => showPresence(entry),
    onLost: (error) => {
      if (isRefusal(error)) close(entry);
      tellPresence(entry, null);
    },
  });
}

function waitForTurn({ isBroken }: PresenceEntry): number {
  if (isInRush()) return pauseUntilCalm();
  // People take up their phones one by one, and look at the list then.
  const isTakenUp = performance.now() - takenUpAt < TAKEN_UP_MS;
  const isShared = isBroken && !isTakenUp;
  return Math.random() * (isShared ? SPREAD_AFTER_BREAK_MS : SPREAD_MS);
}

/** Who is here can't wait, unlike who writes in one of the chats of the list. */
function takeTurn(entry: PresenceEntry): void {
  if (!mayJoin || entry.channel) return;
  if (entry.presenceHandlers.size > 0) return join(entry);
  entry.turn ??= setTimeout(() => join(entry), waitForTurn(entry));
}

function close(entry: PresenceEntry): void {
  endTurn(entry);
  entry.channel?.leave();
  entry.channel = null;
}

function leave(entry: PresenceEntry): void {
  // Nobody hears later that they have stopped.
  for (const userId of entry.typingTimers.keys())
    hearTyping(entry, { userId, state: 'idle' });
  close(entry);
  entries.delete(entry.conversationId);
}

function enter(conversationId: string, userId: string): PresenceEntry {
  const entry = entries.get(conversationId) ?? {
    conversationId,
    userId,
    channel: null,
    turn: undefined,
    isBroken: false,
    refCount: 0,
    typingHandlers: new Set(),
    presenceHandlers: new Set(),
    typingTimers: new Map(),
    trackers: new Set(),
    ownTyping: new OwnTyping(channelOf(conversationId)),
  };
  entries.set(conversationId, entry);
  return entry;
}

/**
 * Messages flow. Where the server kept this phone out, it may be let in by now.
 */
export function joinPresence(): void {
  mayJoin = true;
  entries.forEach(takeTurn);
}

/** Messages are cut off, and have to come back before anything else. */
export function pausePresence(): void {
  mayJoin = false;
  for (const entry of entries.values()) {
    close(entry);
    entry.isBroken = true;
    tellPresence(entry, null);
  }
}

/** One channel a chat, shared by everybody who looks at it. */
export function subscribeToPresence(
  conversationId: string,
  userId: string,
  { onTyping, onPresence }: PresenceHandlers,
): PresenceHandle {
  const entry = enter(conversationId, userId);
  entry.refCount += 1;
  if (onTyping) entry.typingHandlers.add(onTyping);
  if (onPresence) {
    entry.presenceHandlers.add(onPresence);
    // Who came before this subscriber is not announced again.
    const channel = entry.channel?.joined;
    if (channel) onPresence(channel.presenceState());
  }
  takeTurn(entry);
  let open = true;
  const handle: PresenceHandle = {
    sendTyping(state) {
      // Whoever stops may have lost the channel since they began.
      if (state === 'idle' || openChannel(entry)) entry.ownTyping.say(state);
    },
    track() {
      entry.trackers.add(handle);
      showPresence(entry);
    },
    unsubscribe() {
      if (!open || entries.get(conversationId) !== entry) return;
      open = false;
      if (onPresence) entry.presenceHandlers.delete(onPresence);
      onPresence?.(null);
      // Others may go on listening here, as the chat list does.
      if (entry.trackers.delete(handle) && entry.trackers.size === 0)
        void entry.channel?.joined?.untrack();
      entry.refCount -= 1;
      if (entry.refCount === 0) leave(entry);
      if (onTyping) entry.typingHandlers.delete(onTyping);
    },
  };
  return handle;
}

function hide(entry: PresenceEntry): void {
  entry.trackers.clear();
  void entry.channel?.joined?.untrack();
}

/** Takes back that the user is here: somebody in the chat may not see it any more. */
export function hidePresence(conversationId: string): void {
  const entry = entries.get(conversationId);
  if (entry) hide(entry);
}

/** Until a chat is opened the next time, which asks who may see it. */
export const hideAllPresence = (): void => entries.forEach(hide);

export function leaveAllPresence(): void {
  mayJoin = false;
  entries.forEach(leave);
}
