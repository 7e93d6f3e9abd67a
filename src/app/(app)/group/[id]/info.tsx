import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../../../startup/signedInScreen';

const GroupInfoScreen = signedInScreen((part) => part.GroupInfoScreen);

export default function GroupInfoRoute() {
  return <GroupInfoScreen {...useLocalSearchParams<{ id: string }>()} />;
}
