import { memo, type ReactNode } from 'react';

type Props = { children: ReactNode; visible: boolean };

/** Leaves what was last seen in place while it goes away. */
export const Lingering = memo(
  ({ children }: Props) => children,
  (_, next) => !next.visible,
);
Lingering.displayName = 'Lingering';
