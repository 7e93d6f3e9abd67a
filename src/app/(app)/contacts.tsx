import { useLocalSearchParams } from 'expo-router';

import { ContactsScreen } from '../../features/people/ContactsScreen';

export default function ContactsRoute() {
  const { mode } = useLocalSearchParams<{ mode?: string }>();
  return <ContactsScreen isPicker={mode === 'new-chat'} />;
}
