import type { RealtimeChannel } from '@supabase/supabase-js';

import { useNetworkStore } from '../store/networkStore';
import { supabase } from './supabase';

const TYPING_IDLE_MS = 6_000;

export type TypingState = 'typing' | 'recording' | 'idle';
export type TypingPayload = { userId: string; state: TypingState };
/** By user id: what each of that user's phones says of itself. */
export type PresenceState = Record<string, { online_at?: string }[]>;

export type PresenceHandlers = {
  onTyping?: (payload: TypingPayload) => void;
  onPresence?: (state: PresenceState) => void;
};

export type PresenceHandle = {
  sendTyping(state: TypingState): void;
  /** Shows the user as online in this chat for as long as the channel lives. */
  track(): void;
  unsubscribe(): void;
};

type PresenceEntry = {
  channel: RealtimeChannel;
  refCount: number;
  typingHandlers: Set<(payload: TypingPayload) => void>;
  presenceHandlers: Set<(state: PresenceState) => void>;
  typingTimers: Map<string, ReturnType<typeof setTimeout>>;
  tracked: boolean;
};

const entries = new Map<string, PresenceEntry>();

function isTyping(payload: unknown): payload is TypingPayload {
  if (typeof payload !== 'object' || payload === null) return false;
  const { userId, state } = payload as Partial<TypingPayload>;
  return (
    typeof userId === 'string' &&
    (state === 'typing' || state === 'recording' || state === 'idle')
  );
}

function hearTyping(entry: PresenceEntry, payload: TypingPayload): void {
  const tell = (news: TypingPayload) =>
    [...entry.typingHandlers].forEach((handler) => handler(news));
  tell(payload);

  const { userId, state } = payload;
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
const canSend = ({ channel }: PresenceEntry) =>
  channel.state === 'joined' && !useNetworkStore.getState().onSatellite;

function sendPresence(entry: PresenceEntry): void {
  if (!entry.tracked || !canSend(entry)) return;
  void entry.channel.track({ online_at: new Date().toISOString() });
}

function join(conversationId: string, userId: string): PresenceEntry {
  const channel = supabase.channel(`conversation-presence:${conversationId}`, {
    config: { presence: { key: userId }, broadcast: { self: false } },
  });
  const entry: PresenceEntry = {
    channel,
    refCount: 0,
    typingHandlers: new Set(),
    presenceHandlers: new Set(),
    typingTimers: new Map(),
    tracked: false,
  };
  channel
    .on('broadcast', { event: 'typing' }, ({ payload }) => {
      // Another phone of this account has nobody to tell here.
      if (isTyping(payload) && payload.userId !== userId)
        hearTyping(entry, payload);
    })
    .on('presence', { event: 'sync' }, () => {
      const state = channel.presenceState<{ online_at?: string }>();
      [...entry.presenceHandlers].forEach((handler) => handler(state));
    })
    // The server forgets who was there when a connection breaks.
    .subscribe((status) => {
      if (status === 'SUBSCRIBED') sendPresence(entry);
    });
  entries.set(conversationId, entry);
  return entry;
}

function leave(conversationId: string, entry: PresenceEntry): void {
  entry.typingTimers.forEach((timer) => clearTimeout(timer));
  void supabase.removeChannel(entry.channel);
  entries.delete(conversationId);
}

/** One channel a chat, shared by everybody who looks at it. */
export function subscribeToPresence(
  conversationId: string,
  userId: string,
  { onTyping, onPresence }: PresenceHandlers,
): PresenceHandle {
  const entry = entries.get(conversationId) ?? join(conversationId, userId);
  entry.refCount += 1;
  if (onTyping) entry.typingHandlers.add(onTyping);
  if (onPresence) {
    entry.presenceHandlers.add(onPresence);
    // Who came before this subscriber is not announced again.
    if (entry.channel.state === 'joined')
      onPresence(entry.channel.presenceState());
  }
  let open = true;
  return {
    sendTyping(state) {
      if (!canSend(entry)) return;
      const payload: TypingPayload = { userId, state };
      void entry.channel.send({ type: 'broadcast', event: 'typing', payload });
    },
    track() {
      entry.tracked = true;
      sendPresence(entry);
    },
    unsubscribe() {
      if (!open || entries.get(conversationId) !== entry) return;
      open = false;
      if (onTyping) entry.typingHandlers.delete(onTyping);
      if (onPresence) entry.presenceHandlers.delete(onPresence);
      entry.refCount -= 1;
      if (entry.refCount === 0) leave(conversationId, entry);
    },
  };
}

export function leaveAllPresence(): void {
  entries.forEach((entry, conversationId) => leave(conversationId, entry));
}
