import { useLocalSearchParams } from 'expo-router';
import type { ComponentProps } from 'react';

import { signedInScreen } from '../../startup/signedInScreen';

const CallActionScreen = signedInScreen((part) => part.CallActionScreen);

export default function CallActionRoute() {
  const params =
    useLocalSearchParams<ComponentProps<typeof CallActionScreen>>();
  return <CallActionScreen {...params} />;
}
