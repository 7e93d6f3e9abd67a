import { useLocalSearchParams } from 'expo-router';

import { ConversationScreen } from '../../../features/chat/conversation/ConversationScreen';
import type { ConversationParams } from '../../../features/chat/openConversation';

export default function ConversationRoute() {
  return <ConversationScreen {...useLocalSearchParams<ConversationParams>()} />;
}
