import { useRouter } from 'expo-router';
import type { ComponentType } from 'react';

import { AuthScaffold } from '../features/auth/AuthScaffold';
import { AwaitedPart } from './AwaitedPart';
import { signedInExtra } from './signedInScreen';
import { useSignedInPart } from './useSignedInPart';

/**
 * For routes that can be open before anybody has signed in: the part that their
 * screen comes with may still be on its way.
 */
export function laterScreen(
  choose: Parameters<typeof signedInExtra<object>>[0],
): ComponentType {
  const Screen = signedInExtra(choose);
  return function LaterScreen() {
    const router = useRouter();
    const { isThere, ...state } = useSignedInPart();
    if (isThere) return <Screen />;
    return (
      <AuthScaffold
        title=""
        onBack={router.canGoBack() ? router.back : undefined}
      >
        <AwaitedPart {...state} />
      </AuthScaffold>
    );
  };
}
