import { useIsFocused } from 'expo-router';
import type { ReactNode } from 'react';

import { CoveredContext } from './coveredScreen';

export type RestsWhenCoveredProps = {
  screenKey: string;
  /** The name of the screen that lets the one beneath it show through. */
  seenThrough: string;
  children: ReactNode;
};

/** A phone's navigation does this itself. */
export const RestsWhenCovered = ({ children }: RestsWhenCoveredProps) => (
  <CoveredContext value={!useIsFocused()}>{children}</CoveredContext>
);
