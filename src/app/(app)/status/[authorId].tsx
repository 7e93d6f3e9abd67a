import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../../startup/signedInScreen';

const StatusViewerScreen = signedInScreen((part) => part.StatusViewerScreen);

export default function StatusRoute() {
  const { authorId } = useLocalSearchParams<{ authorId: string }>();
  return <StatusViewerScreen key={authorId} authorId={authorId} />;
}
