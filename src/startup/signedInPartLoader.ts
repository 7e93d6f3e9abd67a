import { pauseAfter } from '../utils/retryDelay';

type SignedInPart = typeof import('./signedInPart');

const TRIES = 3;

let part: SignedInPart | null = null;
let loading: Promise<void> | null = null;

async function load(): Promise<void> {
  for (let failures = 0; ; failures += 1)
    try {
      const loaded = await import('./signedInPart');
      await loaded.sodium.ready;
      part = loaded;
      return;
    } catch (error) {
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

/** An account is prepared only when this is there. */
export function signedInPart(): SignedInPart {
  if (!part) throw new Error('The signed-in part is not loaded yet');
  return part;
}
