import type { Delivery, PushTask, Pushes } from './pushes.types';

const tasks = new Map<string, PushTask>();
const listeners = new Set<() => void>();
let token: string | null = null;

/** For tests: the phone's token, from now on. */
export function setPushToken(next: string | null): void {
  token = next;
  for (const listener of listeners) listener();
}

/** For tests: a push in the relay's form. Resolves when all is done. */
export async function deliverPush(delivery: Delivery): Promise<void> {
  for (const task of tasks.values()) await task(delivery);
}

export const pushes: Pushes = {
  defineTask: (name, task) => void tasks.set(name, task),
  registerTaskAsync: async () => undefined,
  tokenAsync: async () => token,
  onTokenChange(listener) {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
};
