type Listener = (conversationIds: string[]) => void;

const listeners = new Set<Listener>();

/**
 * Tells of chats that look different now, for whatever reason: something
 * arrived, was sent, read, edited or deleted, or a key came that opens it.
 * Returns what ends it.
 */
export function onChatsChanged(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function chatsChanged(conversationIds: Iterable<string>): void {
  const changed = [...new Set(conversationIds)];
  if (changed.length === 0) return;
  for (const listener of [...listeners]) listener(changed);
}
