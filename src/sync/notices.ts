/** What the system says in a chat, as far as it isn't plain text. */
type Notice = Partial<
  Record<
    'event' | 'kind' | 'user_name' | 'actor_name' | 'target_username',
    string
  >
> & { seconds?: number };

export function readNotice(content: string | null): Notice | null {
  try {
    const notice: unknown = JSON.parse(content ?? '');
    return typeof notice === 'object' ? notice : null;
  } catch {
    return null;
  }
}
