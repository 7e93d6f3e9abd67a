import { create } from 'zustand';

import type { IconName } from '../theme/iconName';
import { isCallAbove } from './appLockState';

export type PrimerChoice = 'continue' | 'notnow';

type Primer = {
  icons: readonly IconName[];
  message: string;
  /** "Continue" unless given. */
  continueLabel?: string;
};

export type PrimerRequest = Primer & {
  id: number;
  /** Asked by a call that stands above all else, and shown there. */
  aboveLock: boolean;
  answer: (choice: PrimerChoice) => void;
};

type PrimerState = { queue: readonly PrimerRequest[] };

/** Explanations that wait for an answer, shown one at a time, oldest first. */
export const usePermissionPrimerStore = create<PrimerState>()(() => ({
  queue: [],
}));

/** The oldest that waits where a person can see it. */
export const primerIn = ({ queue }: PrimerState, aboveLock: boolean) =>
  queue.find((request) => request.aboveLock === aboveLock);

/** The call that asked is gone. */
export const dropPrimersAboveLock = (): void =>
  usePermissionPrimerStore
    .getState()
    .queue.filter(({ aboveLock }) => aboveLock)
    .forEach(({ answer }) => answer('notnow'));

let lastId = 0;

/** Says why a permission is needed, before the system asks for it. */
export function askPermissionPrimer(primer: Primer): Promise<PrimerChoice> {
  lastId += 1;
  const id = lastId;
  const aboveLock = isCallAbove();
  return new Promise((resolve) => {
    const answer = (choice: PrimerChoice) => {
      usePermissionPrimerStore.setState(({ queue }) => ({
        queue: queue.filter((request) => request.id !== id),
      }));
      resolve(choice);
    };
    usePermissionPrimerStore.setState(({ queue }) => ({
      queue: [...queue, { ...primer, id, answer, aboveLock }],
    }));
  });
}
