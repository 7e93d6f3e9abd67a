import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../../../startup/signedInScreen';

const SafetyNumberScreen = signedInScreen((part) => part.SafetyNumberScreen);

export default function SafetyNumberRoute() {
  return (
    <SafetyNumberScreen {...useLocalSearchParams<{ deviceId: string }>()} />
  );
}
