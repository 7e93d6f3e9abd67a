import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../startup/signedInScreen';

const AddContactScreen = signedInScreen((part) => part.AddContactScreen);

export default function AddContactRoute() {
  return (
    <AddContactScreen
      {...useLocalSearchParams<{ u?: string; via?: string }>()}
    />
  );
}
