import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../../startup/signedInScreen';

const ViewOnceScreen = signedInScreen((part) => part.ViewOnceScreen);

export default function ViewOnceRoute() {
  const { id } = useLocalSearchParams<{ id: string }>();
  return <ViewOnceScreen key={id} id={id} />;
}
