import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../../startup/signedInScreen';

const ProfileLinkScreen = signedInScreen((part) => part.ProfileLinkScreen);

export default function ProfileLinkRoute() {
  return (
    <ProfileLinkScreen {...useLocalSearchParams<{ username: string }>()} />
  );
}
