import { createContext, memo, type ReactNode } from 'react';

type Props = { children: ReactNode; visible: boolean };

/** For what answers to more than fingers: it is seen, but already closed. */
export const LeavingContext = createContext(false);

const LastSeen = memo(
  ({ children }: Props) => children,
  (_, next) => !next.visible,
);
LastSeen.displayName = 'LastSeen';

/** Leaves what was last seen in place while it goes away. */
export const Lingering = (props: Props) => (
  <LeavingContext value={!props.visible}>
    <LastSeen {...props} />
  </LeavingContext>
);
