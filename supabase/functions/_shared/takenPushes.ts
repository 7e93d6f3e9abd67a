import { call } from './project.ts';
import { type Push, sendPushes } from './pushes.ts';

type Taken = { id: string; pushes: Push[] };

/** What doesn't get through stays taken for a while, and is then due again. */
export async function sendTakenPushes(taken: Taken[]): Promise<void> {
  if (taken.length === 0) return;
  const waiting = new Set(
    await sendPushes(taken.flatMap(({ pushes }) => pushes)),
  );
  const through = taken
    .filter(({ pushes }) => !pushes.some((push) => waiting.has(push)))
    .map(({ id }) => id);
  await call('confirm_pushes', { taken: through });
}
