import type { ComponentType } from 'react';

import { signedInPart } from './signedInPartLoader';

type SignedInPart = typeof import('./signedInPart');

/** For routes: a screen that comes with the signed-in part. */
export function signedInScreen<Props extends object>(
  choose: (part: SignedInPart) => ComponentType<Props>,
): ComponentType<Props> {
  return function SignedInScreen(props) {
    const Screen = choose(signedInPart());
    return <Screen {...props} />;
  };
}
