import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../../../startup/signedInScreen';

const CreateConversationItemScreen = signedInScreen(
  (part) => part.CreateConversationItemScreen,
);

export default function CreateRoute() {
  return (
    <CreateConversationItemScreen
      {...useLocalSearchParams<{ id: string; kind?: string }>()}
    />
  );
}
