import { create } from 'zustand';

import type { IconName } from '../theme/iconName';

export type PrimerChoice = 'continue' | 'notnow';

type Primer = {
  icons: readonly IconName[];
  message: string;
  /** "Continue" unless given. */
  continueLabel?: string;
};

export type PrimerRequest = Primer & {
  id: number;
  answer: (choice: PrimerChoice) => void;
};

type PrimerState = { queue: readonly PrimerRequest[] };

/** Explanations that wait for an answer, shown one at a time, oldest first. */
export const usePermissionPrimerStore = create<PrimerState>()(() => ({
  queue: [],
}));

let lastId = 0;

/** Says why a permission is needed, before the system asks for it. */
export function askPermissionPrimer(primer: Primer): Promise<PrimerChoice> {
  lastId += 1;
  const id = lastId;
  return new Promise((resolve) => {
    const answer = (choice: PrimerChoice) => {
      usePermissionPrimerStore.setState(({ queue }) => ({
        queue: queue.filter((request) => request.id !== id),
      }));
      resolve(choice);
    };
    usePermissionPrimerStore.setState(({ queue }) => ({
      queue: [...queue, { ...primer, id, answer }],
    }));
  });
}
