import { call } from './project.ts';
import { type Push, sendPushes } from './pushes.ts';

type Taken = { message_id: string; pushes: Push[] };

/** What doesn't get through stays taken for a while, and is then due again. */
export async function sendMessagePushes(taken: Taken[]): Promise<void> {
  if (taken.length === 0) return;
  const waiting = new Set(
    await sendPushes(taken.flatMap(({ pushes }) => pushes)),
  );
  const messages = taken
    .filter(({ pushes }) => !pushes.some((push) => waiting.has(push)))
    .map(({ message_id }) => message_id);
  await call('confirm_message_pushes', { messages });
}
