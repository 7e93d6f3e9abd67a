import {
  listUnreportedCopies,
  markCopiesReported,
} from '../database/dao/heldFilesDao';
import { files } from '../platform/files';
import { signedInUserId } from '../services/signedInUser';
import { supabase } from '../services/supabase';
import { coalesced } from '../utils/coalesced';

const WAIT_MS = 2_000;
const MOST = 500;
const MOST_TRIES = 3;

const tries = new Map<string, number>();

async function report(): Promise<void> {
  if (!signedInUserId()) return;
  const ids: string[] = [];
  for (const { id, localUri } of await listUnreportedCopies(MOST)) {
    const tried = tries.get(id) ?? 0;
    if (tried >= MOST_TRIES || !(await files.infoAsync(localUri))) continue;
    tries.set(id, tried + 1);
    ids.push(id);
  }
  if (ids.length === 0) return;
  const { data, error } = await supabase.rpc('mark_attachment_copies', { ids });
  if (error) throw new Error(error.message, { cause: error });
  await markCopiesReported(data);
}

/**
 * Tells the server which files lie on this phone. It keeps its own only until
 * everybody has them, and asks the phones when somebody needs one later.
 */
export const reportCopies = coalesced(async () => {
  await report().catch((error: unknown) =>
    console.warn('[media] Could not report local copies:', error),
  );
});

let timer: ReturnType<typeof setTimeout> | undefined;

/** Files that come together are reported together. */
export function noteLocalCopy(): void {
  timer ??= setTimeout(() => {
    timer = undefined;
    void reportCopies();
  }, WAIT_MS);
}
