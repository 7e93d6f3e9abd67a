import { useLocalSearchParams } from 'expo-router';

import { FindFriendsScreen } from '../../features/people/FindFriendsScreen';

export default function FindFriendsRoute() {
  const { next } = useLocalSearchParams<{ next?: string }>();
  return <FindFriendsScreen afterSignUp={next === 'chats'} />;
}
