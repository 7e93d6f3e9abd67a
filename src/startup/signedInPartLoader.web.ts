import { isPageReplaced } from '../platform/newerPage.web';
import { sodium } from '../platform/sodium';
import { restartApp } from '../services/restartApp';
import { inSlices } from '../utils/inSlices';
import { pauseAfter } from '../utils/retryDelay';

type SignedInPart = typeof import('./signedInPart');

const TRIES = 3;

let part: SignedInPart | null = null;
let loading: Promise<void> | null = null;
const waiting = new Set<() => void>();

async function load(): Promise<void> {
  for (let failures = 0; ; failures += 1)
    try {
      const [loaded] = await Promise.all([
        import('./signedInPart'),
        sodium.ready,
      ]);
      part = loaded;
      for await (const tell of inSlices([...waiting]))
        if (waiting.has(tell)) tell();
      return;
    } catch (error) {
      if (await isPageReplaced()) await restartApp();
      if (failures + 1 === TRIES) throw error;
      await pauseAfter(failures);
    }
}

/** Once for everybody; after a failure the next caller begins anew. */
export function loadSignedInPart(): Promise<void> {
  loading ??= load().catch((error: unknown) => {
    loading = null;
    throw error;
  });
  return loading;
}

export const hasSignedInPart = (): boolean => part !== null;

/** Calls back when the part has come, unless the returned function was called. */
export function onSignedInPart(tell: () => void): () => void {
  waiting.add(tell);
  return () => void waiting.delete(tell);
}

export function signedInPart(): SignedInPart {
  if (!part) throw new Error('The signed-in part is not loaded yet');
  return part;
}
