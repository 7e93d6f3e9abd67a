import { useLocalSearchParams } from 'expo-router';

import { signedInScreen } from '../../startup/signedInScreen';

const ContactsScreen = signedInScreen((part) => part.ContactsScreen);

export default function ContactsRoute() {
  const { mode } = useLocalSearchParams<{ mode?: string }>();
  return <ContactsScreen isPicker={mode === 'new-chat'} />;
}
