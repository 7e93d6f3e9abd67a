import type { SharedContent } from '../../../src/platform/sharedContent.types';
import type { Answers } from './answers';

/** What other applications share waits in the module until the script takes it. */
export function shares(
  tell: (module: string, event: string, value: object) => void,
) {
  let waiting: SharedContent | null = null;
  const answers: Answers = {
    functions: {
      takeShare() {
        const taken = waiting;
        waiting = null;
        return taken;
      },
      readPiece: (_address: string, from: number, length: number) =>
        new TextEncoder().encode('pages').subarray(from, from + length),
    },
  };
  return {
    answers,
    share(content: Partial<SharedContent>): void {
      waiting = {
        text: null,
        subject: null,
        files: [],
        blocked: 0,
        ...content,
      };
      tell('OvuShare', 'onShare', {});
    },
  };
}
