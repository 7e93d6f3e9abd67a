import { isAnythingQueued } from '../database/dao/outboxDao';
import { writesSoFar } from '../platform/sqliteQueue';
import { repeatEvery } from '../utils/repeatEvery';

let emptySince: number | null = null;

/** The database is only asked when something was written since it said no. */
async function isWorkThere(): Promise<boolean> {
  const writes = writesSoFar();
  if (writes === emptySince) return false;
  const isThere = await isAnythingQueued();
  if (!isThere) emptySince = writes;
  return isThere;
}

/** Repeats a queue's pass, which never fails, for as long as any queue holds something. */
export const repeatWhileQueued = (
  periodMs: number,
  pass: () => Promise<void>,
) =>
  repeatEvery(periodMs, async () => {
    // The pass knows what to do about a database that doesn't answer.
    if (await isWorkThere().catch(() => true)) await pass();
  });
