import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../../startup/signedInScreen';

const WatchTogetherScreen = signedInScreen((part) => part.WatchTogetherScreen);

export default function WatchRoute() {
  return (
    <WatchTogetherScreen
      {...useLocalSearchParams<{ id: string; video?: string }>()}
    />
  );
}
