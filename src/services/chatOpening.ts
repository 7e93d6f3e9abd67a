import { whenIdle } from '../platform/idle';
import { restInFront } from '../utils/restInFront';

/** Nothing is held up longer, whatever has become of the chat. */
const LONGEST_MS = 1_500;
/** Its messages have been laid out, and are still to be painted. */
const PAINTING_MS = 50;

let opening: { stands: Promise<void>; end: () => void } | null = null;

/** Somebody has asked for a chat, and waits for its messages. */
export function noteChatOpens(): void {
  // Who waits for the one before has waited long enough.
  opening?.end();
  let end = () => {};
  const stands = new Promise<void>((resolve) => {
    end = resolve;
    void restInFront(LONGEST_MS).then(resolve);
  });
  const now = { stands, end };
  opening = now;
  void stands.then(() => {
    if (opening === now) opening = null;
  });
}

/** Its first messages are there, or it has none. */
export function noteChatStands(): void {
  if (opening) void restInFront(PAINTING_MS).then(opening.end);
}

/**
 * For what nobody waits for, between its steps: goes on at once, unless a chat is
 * being opened. Never for calls, for what is sent, or for what a chat itself needs.
 */
export async function untilChatStands(): Promise<void> {
  if (!opening) return;
  await opening.stands;
  // Not all that have waited in one go: the next touch comes between.
  await restInFront(0);
}

/** The same for what the screen that is being drawn doesn't need, either. */
export async function whenCalm(): Promise<void> {
  await whenIdle();
  await untilChatStands();
}
