import { useAuthStore } from '../../../services/authStore';
import type { ConversationParams } from '../openConversation';
import { ConversationView } from './ConversationView';
import { LockGate } from './LockGate';

export function ConversationScreen(params: ConversationParams) {
  const ownUserId = useAuthStore((state) => state.session?.user.id);
  if (!ownUserId) return null;
  return (
    <LockGate key={params.id} conversationId={params.id}>
      <ConversationView {...params} ownUserId={ownUserId} />
    </LockGate>
  );
}
