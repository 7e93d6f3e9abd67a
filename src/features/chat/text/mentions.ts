const OPEN_MENTION = /(?<!\S)@([A-Za-z0-9._]{0,27})$/;
const MOST_SUGGESTIONS = 6;

export type MemberSuggestion = {
  id: string;
  username: string;
  displayName: string;
};

/** What has been typed after the "@" at the end of a draft; null without one. */
export const activeMentionQuery = (draft: string): string | null =>
  OPEN_MENTION.exec(draft)?.[1]?.toLowerCase() ?? null;

export function suggestMembers(
  members: readonly MemberSuggestion[],
  draft: string,
): MemberSuggestion[] {
  const query = activeMentionQuery(draft);
  if (query === null) return [];
  return members
    .filter(({ username, displayName }) =>
      [username, displayName].some((name) =>
        name.toLowerCase().includes(query),
      ),
    )
    .slice(0, MOST_SUGGESTIONS);
}

/** The draft with the mention written out. */
export const completeMention = (draft: string, username: string): string =>
  draft.replace(OPEN_MENTION, () => `@${username} `);
