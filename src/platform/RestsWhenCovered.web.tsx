import { useIsFocused, useNavigation } from 'expo-router';
import type { ReactNode } from 'react';
import { Freeze } from 'react-freeze';

import type { RestsWhenCoveredProps } from './RestsWhenCovered';

const NOWHERE = { routes: [], index: 0 };

/**
 * Leaves a screen undrawn while another covers it, as phones do: lists would
 * measure their rows, find them without height and draw all that they have.
 */
export function RestsWhenCovered({
  screenKey,
  seenThrough,
  children,
}: RestsWhenCoveredProps) {
  const isFocused = useIsFocused();
  const { routes, index } = useNavigation().getState() ?? NOWHERE;
  const isRightBelow = routes[index - 1]?.key === screenKey;
  const isSeen =
    isFocused || (isRightBelow && routes[index]?.name === seenThrough);
  return (
    <Freeze freeze={!isSeen}>
      <Unreachable when={!isFocused}>{children}</Unreachable>
    </Freeze>
  );
}

/** What can be seen beneath another screen can't be pressed or focused. */
const Unreachable = (props: { when: boolean; children: ReactNode }) => (
  <div inert={props.when} style={{ display: 'contents' }}>
    {props.children}
  </div>
);
