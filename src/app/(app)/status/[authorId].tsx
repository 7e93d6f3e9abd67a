import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../../startup/signedInScreen';

const StatusScreen = signedInScreen((part) => part.StatusScreen);

export default function StatusRoute() {
  const { authorId } = useLocalSearchParams<{ authorId: string }>();
  return <StatusScreen authorId={authorId} />;
}
