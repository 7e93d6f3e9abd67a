import type { MessageTask } from '../records';

/** By message; absent where nobody made it a task. */
export async function readTasksOfMessages(
  messageIds: string[],
): Promise<Map<string, MessageTask>> {
  await Promise.resolve(messageIds);
  return new Map();
}
