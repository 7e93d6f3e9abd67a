import { speak } from './speaking';

/** The others stop believing it by themselves. */
export const TYPING_IDLE_MS = 6_000;
const OVERTAKING_MS = 300;
/** Until then they see somebody write who has stopped. */
const AGAIN_MS = 1_000;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

export type TypingState = 'typing' | 'recording' | 'idle';

/**
 * What this phone says of its user in one chat. A hint is worth something at once or not
 * at all: one request is under way at a time, and ends when the user does something else.
 * Who has sent a text doesn't write any more.
 */
export class OwnTyping {
  private next: TypingState | null = null;
  private request: AbortController | null = null;
  private believedUntil = -Infinity;

  constructor(private readonly channel: string) {}

  say(state: TypingState): void {
    if (this.next === state) return;
    const isBelieved = performance.now() <= this.believedUntil;
    if (state === 'idle' && !this.request && !isBelieved) return;
    this.next = state;
    if (this.request) this.request.abort();
    else void this.sayAll();
  }

  private async sayAll(): Promise<void> {
    while (this.next !== null) {
      const state: TypingState = this.next;
      const request = new AbortController();
      this.request = request;
      const words = [{ event: 'typing', payload: { state } }];
      const isSaid = await speak(this.channel, words, request).then(
        () => true,
        () => false,
      );
      const now = performance.now();
      if (state !== 'idle') this.believedUntil = now + TYPING_IDLE_MS;
      else if (isSaid) this.believedUntil = -Infinity;
      // It may have arrived all the same, and must not be overtaken.
      if (request.signal.aborted) await pause(OVERTAKING_MS);
      else if (state === 'idle' && now < this.believedUntil)
        await pause(AGAIN_MS);
      else this.next = null;
    }
    this.request = null;
  }
}
