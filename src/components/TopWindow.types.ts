import type { ReactNode } from 'react';

export type TopWindowProps = {
  /** It stays unless this closes it. */
  onBack: () => void;
  /** It can still be seen, but what lies below can be reached again. */
  isLeaving: boolean;
  children: ReactNode;
};
