import { HeaderShownContext } from 'expo-router/react-navigation';
import { type ComponentType, useContext } from 'react';

import { InsideTabBarContext, Screen } from '../components/Screen';
import { AwaitedPart } from './AwaitedPart';
import { signedInPart } from './signedInPartLoader';
import { useHasSignedInPart, useSignedInPart } from './useSignedInPart';

type Choose<Props> = (
  part: typeof import('./signedInPart'),
) => ComponentType<Props>;

/** For routes: a screen that comes with the signed-in part. */
export function signedInScreen<Props extends object>(
  choose: Choose<Props>,
): ComponentType<Props> {
  return function SignedInScreen(props) {
    const { isThere, ...state } = useSignedInPart();
    const isTab = useContext(InsideTabBarContext);
    const hasHeader = useContext(HeaderShownContext);
    if (!isThere)
      return (
        <Screen showBack={!isTab && !hasHeader}>
          <AwaitedPart {...state} />
        </Screen>
      );
    const Chosen = choose(signedInPart());
    return <Chosen {...props} />;
  };
}

/** What lies over the screens, or listens, from when the signed-in part is there. */
export function signedInExtra<Props extends object>(
  choose: Choose<Props>,
): ComponentType<Props> {
  return function SignedInExtra(props) {
    if (!useHasSignedInPart()) return null;
    const Chosen = choose(signedInPart());
    return <Chosen {...props} />;
  };
}
