import type { ConversationPreview } from '../../../database/records';

type Lock = {
  locked: ReadonlySet<string>;
  loaded: boolean;
  unlockedThisSession: boolean;
};

/** Locked chats are named only after their owner was here. */
export function forwardTargets(
  chats: readonly ConversationPreview[],
  { locked, loaded, unlockedThisSession }: Lock,
  query: string,
): ConversationPreview[] {
  if (!loaded) return [];
  const wanted = query.trim().toLowerCase();
  return chats.filter(
    ({ id, title, membership }) =>
      membership === 'in' &&
      (unlockedThisSession || !locked.has(id)) &&
      title.toLowerCase().includes(wanted),
  );
}
