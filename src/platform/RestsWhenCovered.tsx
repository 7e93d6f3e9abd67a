import type { ReactNode } from 'react';

/** A phone's navigation does this itself. */
export const RestsWhenCovered = ({ children }: { children: ReactNode }) =>
  children;
