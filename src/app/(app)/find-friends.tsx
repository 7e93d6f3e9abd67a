import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../startup/signedInScreen';

const FindFriendsScreen = signedInScreen((part) => part.FindFriendsScreen);

export default function FindFriendsRoute() {
  const { next } = useLocalSearchParams<{ next?: string }>();
  return <FindFriendsScreen afterSignUp={next === 'chats'} />;
}
