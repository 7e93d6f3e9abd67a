import { useLocalSearchParams } from 'expo-router';

import type { ConversationParams } from '../../../services/openConversation';
import { signedInScreen } from '../../../startup/signedInScreen';

const ConversationScreen = signedInScreen((part) => part.ConversationScreen);

export default function ConversationRoute() {
  return <ConversationScreen {...useLocalSearchParams<ConversationParams>()} />;
}
