import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../startup/signedInScreen';

const ScanQrScreen = signedInScreen((part) => part.ScanQrScreen);

export default function ScanQrRoute() {
  const { mode } = useLocalSearchParams<{ mode?: string }>();
  return <ScanQrScreen forWeb={mode === 'web'} />;
}
