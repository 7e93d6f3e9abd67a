import type { Pushes } from './pushes.types';

const listeners = new Set<() => void>();
let token: string | null = null;

/** For tests: the phone's token, from now on. */
export function setPushToken(next: string | null): void {
  token = next;
  for (const listener of listeners) listener();
}

export const pushes: Pushes = {
  defineTask: () => undefined,
  registerTaskAsync: async () => undefined,
  tokenAsync: async () => token,
  onTokenChange(listener) {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
};
