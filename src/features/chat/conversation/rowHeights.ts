const MOST = 4_000;

/** Of messages that were drawn, by `clientMessageId`. */
const heights = new Map<string, number>();
let measuredIn = '';

export function noteHeight(clientMessageId: string, height: number): void {
  if (heights.size > MOST) heights.clear();
  heights.set(clientMessageId, height);
}

/** `room`: all that decides where lines break, and how high they are. */
export function heightsIn(room: string): ReadonlyMap<string, number> {
  if (room !== measuredIn) heights.clear();
  measuredIn = room;
  return heights;
}
