/*
 * Holds at most one share and one link for the script, and plays the photo picker and the files
 * behind it. `share` stores the content and sends an event without it, so the script has to fetch
 * it with `takeShare`; `keepLink` stores without any event.
 */
import { writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

import type { SharedContent } from '../../../src/platform/sharedContent.types';
import type { Answers } from './answers';

const PAGES = new TextEncoder().encode('pages');

const photo = (name: string) => ({
  uri: `content://photos/${name}`,
  name,
  mimeType: 'image/jpeg',
  size: PAGES.length,
});
/** Its cloud can't be reached. */
const farPhoto = photo('far.jpg');

/** What other applications hand over waits in the module until the script takes it. */
export function shares(
  tell: (module: string, event: string, value: object) => void,
) {
  let waiting: SharedContent | null = null;
  let link: string | null = null;
  const answers: Answers = {
    functions: {
      takeShare() {
        // Taking empties the place, so a second call gets null until something new arrives.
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
      copy(address: string, to: string) {
        // The far photo can be picked like the others; it fails only here, when it is copied.
        if (address === farPhoto.uri) throw new Error('No such file');
        writeFileSync(fileURLToPath(to), PAGES);
      },
      pickMedia(limit: number) {
        if (limit < 2) throw new Error('The picker is one for several');
        return [photo('sea.jpg'), farPhoto, photo('town.jpg')];
      },
      // The end is clamped: of the 5 bytes, a piece from 3 with length 10 has 2, and one from 5 is
      // empty.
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
      // Stored before the event goes out, so a listener can take it at once. It replaces a share
      // that nobody has taken.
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
