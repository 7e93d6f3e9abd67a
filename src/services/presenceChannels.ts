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
  conversationId: string;
  userId: string;
  /** Null where the server keeps this phone out. */
  channel: RealtimeChannel | null;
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
const openChannel = ({ channel }: PresenceEntry): RealtimeChannel | null =>
  channel?.state === 'joined' && !useNetworkStore.getState().onSatellite
    ? channel
    : null;

function sendPresence(entry: PresenceEntry): void {
  if (!entry.tracked) return;
  void openChannel(entry)?.track({ online_at: new Date().toISOString() });
}

/** The server says so in words alone. Whatever else fails is tried again. */
const isRefusal = (error: Error | undefined): boolean =>
  error?.message.startsWith('Unauthorized') ?? false;

async function join(entry: PresenceEntry): Promise<void> {
  const { conversationId, userId } = entry;
  const channel = supabase.channel(`conversation-presence:${conversationId}`, {
    config: {
      private: true,
      presence: { key: userId },
      broadcast: { self: false },
    },
  });
  entry.channel = channel;
  channel
    .on('broadcast', { event: 'typing' }, ({ payload }) => {
      // Another phone of this account has nobody to tell here.
      if (isTyping(payload) && payload.userId !== userId)
        hearTyping(entry, payload);
    })
    .on('presence', { event: 'sync' }, () => {
      const state = channel.presenceState<{ online_at?: string }>();
      [...entry.presenceHandlers].forEach((handler) => handler(state));
    });
  // The sign-in may still be on its way out of storage.
  await supabase.realtime.setAuth().catch(() => undefined);
  if (entry.channel !== channel) return;
  channel.subscribe((status, error) => {
    if (entry.channel !== channel) return;
    // The server forgets who was there when a connection breaks.
    if (status === 'SUBSCRIBED') sendPresence(entry);
    // The client would knock for ever where nobody opens.
    else if (status === 'CLOSED' || isRefusal(error)) close(entry);
  });
}

function close(entry: PresenceEntry): void {
  const { channel } = entry;
  entry.channel = null;
  if (channel) void supabase.removeChannel(channel);
}

function leave(entry: PresenceEntry): void {
  entry.typingTimers.forEach((timer) => clearTimeout(timer));
  close(entry);
  entries.delete(entry.conversationId);
}

function enter(conversationId: string, userId: string): PresenceEntry {
  const entry = entries.get(conversationId) ?? {
    conversationId,
    userId,
    channel: null,
    refCount: 0,
    typingHandlers: new Set(),
    presenceHandlers: new Set(),
    typingTimers: new Map(),
    tracked: false,
  };
  entries.set(conversationId, entry);
  if (!entry.channel) void join(entry);
  return entry;
}

/** Where the server kept this phone out, it may be let in by now. */
export function retryPresence(): void {
  for (const entry of entries.values()) if (!entry.channel) void join(entry);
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
    if (entry.channel?.state === 'joined')
      onPresence(entry.channel.presenceState());
  }
  let open = true;
  return {
    sendTyping(state) {
      const payload: TypingPayload = { userId, state };
      void openChannel(entry)?.send({
        type: 'broadcast',
        event: 'typing',
        payload,
      });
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
      if (entry.refCount === 0) leave(entry);
    },
  };
}

/** Takes back that the user is here: somebody in the chat may not see it any more. */
export function hidePresence(conversationId: string): void {
  const entry = entries.get(conversationId);
  if (!entry) return;
  entry.tracked = false;
  void entry.channel?.untrack();
}

export function leaveAllPresence(): void {
  entries.forEach(leave);
}
