import { useIsFocused, useNavigation } from 'expo-router';
import { type ReactNode, useLayoutEffect, useState } from 'react';
import { Freeze } from 'react-freeze';

import { BuiltAheadContext, CoveredContext } from './coveredScreen';
import type { RestsWhenCoveredProps } from './RestsWhenCovered';
import { useFocusReturn } from './useFocusReturn.web';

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
  useFocusReturn(isFocused);
  const { routes, index } = useNavigation().getState() ?? NOWHERE;
  const isRightBelow = routes[index - 1]?.key === screenKey;
  const isAhead = !routes.some(({ key }) => key === screenKey);
  const isSeen =
    isFocused ||
    // It hides itself what it has drawn.
    isAhead ||
    (isRightBelow && seenThrough.includes(routes[index]?.name ?? ''));
  // Drawn once more, unseen: its open sheets have to go.
  const [wasSeen, setWasSeen] = useState(isSeen);
  // eslint-disable-next-line react-hooks/set-state-in-effect -- Once a change.
  useLayoutEffect(() => setWasSeen(isSeen), [isSeen]);
  return (
    <CoveredContext value={!isFocused}>
      <Freeze freeze={!isSeen && !wasSeen}>
        <BuiltAheadContext value={isAhead}>
          <Unreachable when={!isFocused}>{children}</Unreachable>
        </BuiltAheadContext>
      </Freeze>
    </CoveredContext>
  );
}

/** What can be seen beneath another screen can't be pressed or focused. */
const Unreachable = (props: { when: boolean; children: ReactNode }) => (
  <div inert={props.when} style={{ display: 'contents' }}>
    {props.children}
  </div>
);
