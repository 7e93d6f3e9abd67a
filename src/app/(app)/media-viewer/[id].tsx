import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../../startup/signedInScreen';

const MediaViewerScreen = signedInScreen((part) => part.MediaViewerScreen);

export default function MediaViewerRoute() {
  const { id } = useLocalSearchParams<{ id: string }>();
  return <MediaViewerScreen key={id} id={id} />;
}
