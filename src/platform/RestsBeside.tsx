import type { ReactNode } from 'react';

export type RestsBesideProps = {
  /** How many swipes away it is: none when it is in front. */
  distance: number;
  /** By a screen that covers all tabs. */
  isCovered: boolean;
  children: ReactNode;
};

/** A phone lays out nothing anew that only comes back into sight. */
export const RestsBeside = ({ children }: RestsBesideProps) => children;
