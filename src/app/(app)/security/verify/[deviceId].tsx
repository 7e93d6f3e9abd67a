import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../../../startup/signedInScreen';

const VerifyIdentityScreen = signedInScreen(
  (part) => part.VerifyIdentityScreen,
);

export default function VerifyIdentityRoute() {
  return (
    <VerifyIdentityScreen {...useLocalSearchParams<{ deviceId: string }>()} />
  );
}
