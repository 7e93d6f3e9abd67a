/** What is used of it; the package has no types of its own. */
declare module 'react-dom' {
  import type { ReactNode, ReactPortal } from 'react';

  export function createPortal(
    children: ReactNode,
    container: Element,
  ): ReactPortal;
  export function flushSync(change: () => void): void;
}
