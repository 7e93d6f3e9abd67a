import { useIsFocused, useNavigation } from 'expo-router';
import type { ReactNode } from 'react';
import { Freeze } from 'react-freeze';

import type { RestsWhenCoveredProps } from './RestsWhenCovered';

/**
 * Leaves a screen undrawn while another covers it, as phones do: lists would
 * measure their rows, find them without height and draw all that they have.
 */
export function RestsWhenCovered({
  seenThrough,
  children,
}: RestsWhenCoveredProps) {
  const isFocused = useIsFocused();
  const state = useNavigation().getState();
  const isSeen = isFocused || state?.routes[state.index]?.name === seenThrough;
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
