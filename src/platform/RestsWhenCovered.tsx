import type { ReactNode } from 'react';

export type RestsWhenCoveredProps = {
  screenKey: string;
  /** The name of the screen that lets the one beneath it show through. */
  seenThrough: string;
  children: ReactNode;
};

/** A phone's navigation does this itself. */
export const RestsWhenCovered = ({ children }: RestsWhenCoveredProps) =>
  children;
