import type { ReactNode } from 'react';

export interface LayoutDirection {
  /** The direction that the running application draws in. */
  isRtl(): boolean;
  /** Puts a text on the side where a script begins, whatever the layout does. */
  textAlignFor(script: 'rtl' | 'ltr'): 'left' | 'right';
  /**
   * Lays the application out for a language. Once anything was drawn, a new
   * direction shows only after a restart. `isChosen`: by a person, and not by the
   * phone's own language.
   */
  follow(language: string, of: { isRtl: boolean; isChosen: boolean }): void;
}

/** Stands around everything that the application draws. */
export type DirectionRoot = (props: { children: ReactNode }) => ReactNode;
