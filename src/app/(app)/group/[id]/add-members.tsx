import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../../../startup/signedInScreen';

const AddMembersScreen = signedInScreen((part) => part.AddMembersScreen);

export default function AddMembersRoute() {
  return <AddMembersScreen {...useLocalSearchParams<{ id: string }>()} />;
}
