import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../../startup/signedInScreen';

const RoomScreen = signedInScreen((part) => part.RoomScreen);

export default function RoomRoute() {
  const { id } = useLocalSearchParams<{ id: string }>();
  return <RoomScreen key={id} roomId={id} />;
}
