import type { ReactNode } from 'react';

export type TopWindowProps = {
  /** It stays unless this closes it. */
  onBack: () => void;
  children: ReactNode;
};
