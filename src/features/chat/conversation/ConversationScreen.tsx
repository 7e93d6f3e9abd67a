import { useAuthStore } from '../../../services/authStore';
import type { ConversationParams } from '../openConversation';
import { ConversationView } from './ConversationView';

export function ConversationScreen(params: ConversationParams) {
  const ownUserId = useAuthStore((state) => state.session?.user.id);
  if (!ownUserId) return null;
  return <ConversationView key={params.id} {...params} ownUserId={ownUserId} />;
}
