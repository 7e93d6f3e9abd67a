import type { Answers } from './answers';

/** The window that the application has, and what lies over it for who comes back. */
export function ownWindow() {
  let coverAfterMs: number | null = null;
  let isHeldOff = false;
  let isCovered = false;
  const answers: Answers = {
    functions: {
      setCover(awayForMs: number | null, color: string) {
        if (!/^#([\da-f]{6}|[\da-f]{8})$/i.test(color))
          throw new Error('Unknown color');
        coverAfterMs = awayForMs;
      },
      holdCoverOff(isHeld: boolean) {
        isHeldOff = isHeld;
      },
      uncover() {
        isCovered = false;
      },
    },
  };
  return {
    answers,
    isCovered: () => isCovered,
    comeBackAfter(ms: number): void {
      isCovered ||= coverAfterMs !== null && ms >= coverAfterMs && !isHeldOff;
    },
  };
}
