import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../../startup/signedInScreen';

const ContactScreen = signedInScreen((part) => part.ContactScreen);

export default function ContactRoute() {
  return (
    <ContactScreen
      {...useLocalSearchParams<{ id: string; conversationId?: string }>()}
    />
  );
}
