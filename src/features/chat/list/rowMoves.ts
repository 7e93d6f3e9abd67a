type Chats = readonly { id: string }[];

/** More than any screen shows, beginning above what is seen. */
const ABOVE = 8;
const LOOKED_AT = 40;
/** Whatever comes from further away only has to come from outside the screen. */
const FURTHEST = 12;

/**
 * By how many rows the list has to scroll so that who reads further down stays
 * in place: not at all where the first chats they see went different ways.
 */
export function rowsToFollow(
  before: Chats,
  now: Chats,
  firstSeen: number,
): number {
  if (firstSeen === 0) return 0;
  const [first, second] = [firstSeen, firstSeen + 1].map((place) => {
    const id = before[place]?.id;
    const found = now.findIndex((chat) => chat.id === id);
    return found === -1 ? null : found - place;
  });
  return first && first === second ? first : 0;
}

type Sight = { firstSeen: number; followed: number; inView: number };

/**
 * For each row that is seen elsewhere than it belongs, or on its way: how many
 * rows below.
 */
export function rowMoves(
  before: Chats,
  now: Chats,
  { firstSeen, followed, inView }: Sight,
): Map<string, number> {
  const places = new Map(before.map(({ id }, place) => [id, place]));
  const first = firstSeen + followed;
  const begin = Math.max(0, first - ABOVE);
  const moves = new Map<string, number>();
  for (const [index, { id }] of now.slice(begin, begin + LOOKED_AT).entries()) {
    const was = places.get(id);
    if (was === undefined) continue;
    const [from, to] = [was + followed, begin + index];
    const below = from - to;
    const isSeen =
      Math.max(from, to) >= first - 1 && Math.min(from, to) < first + inView;
    if (below !== 0 && isSeen)
      moves.set(id, Math.max(-FURTHEST, Math.min(FURTHEST, below)));
  }
  return moves;
}

/** Some pass the others, which make room for them: fewer go their way. */
export function passing(moves: ReadonlyMap<string, number>): string[] {
  const ids = [...moves.keys()];
  const rising = ids.filter((id) => (moves.get(id) ?? 0) > 0);
  const sinking = ids.filter((id) => (moves.get(id) ?? 0) < 0);
  if (rising.length === 0 || sinking.length === 0) return [];
  return rising.length <= sinking.length ? rising : sinking;
}
