import { useIsFocused } from 'expo-router';
import type { ReactNode } from 'react';

import { CoveredContext } from './coveredScreen';

export type RestsWhenCoveredProps = {
  screenKey: string;
  /** The names of the screens that let the one beneath them show through. */
  seenThrough: readonly string[];
  children: ReactNode;
};

/** A phone's navigation does this itself. */
export const RestsWhenCovered = ({ children }: RestsWhenCoveredProps) => (
  <CoveredContext value={!useIsFocused()}>{children}</CoveredContext>
);
