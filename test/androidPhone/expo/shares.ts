import { writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

import type { SharedContent } from '../../../src/platform/sharedContent.types';
import type { Answers } from './answers';

const PAGES = new TextEncoder().encode('pages');

/** What other applications hand over waits in the module until the script takes it. */
export function shares(
  tell: (module: string, event: string, value: object) => void,
) {
  let waiting: SharedContent | null = null;
  let link: string | null = null;
  const answers: Answers = {
    functions: {
      takeShare() {
        const taken = waiting;
        waiting = null;
        return taken;
      },
      takeLink() {
        const taken = link;
        link = null;
        return taken;
      },
      sizeOf: () => PAGES.length,
      copy: (_address: string, to: string) =>
        writeFileSync(fileURLToPath(to), PAGES),
      readPiece: (_address: string, from: number, length: number) =>
        PAGES.subarray(from, from + length),
    },
  };
  return {
    answers,
    keepLink(url: string | null): void {
      link = url;
    },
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
