import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../startup/signedInScreen';

const WebLinkScreen = signedInScreen((part) => part.WebLinkScreen);

export default function WebLinkRoute() {
  return (
    <WebLinkScreen {...useLocalSearchParams<{ c?: string; k?: string }>()} />
  );
}
