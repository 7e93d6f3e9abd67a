import { useState } from 'react';

import { t } from '../../i18n';
import { ServerError } from '../../services/serverAnswer';
import { signedInUserId } from '../../services/signedInUser';
import { showToast } from '../../store/toasts';
import { prefetchChat } from '../../sync/chatWarmup';
import { openDirectConversation } from '../../sync/conversationStore';
import { isChatLocked } from '../chat/lock/chatLock';
import { openConversation } from '../chat/openConversation';

type Person = { id: string; name: string; avatarUrl: string | null };

/**
 * Opens the chat with a person: over this screen, or in its place when it was
 * only there to choose somebody. One at a time.
 */
export function useOpenChat({ inPlace = false } = {}) {
  const [openingId, setOpeningId] = useState<string | null>(null);

  async function openChat({ id, name, avatarUrl }: Person) {
    if (openingId !== null) return;
    if (id === signedInUserId()) return showToast(t('addPeople', 'ownNumber'));
    setOpeningId(id);
    try {
      const conversationId = await openDirectConversation(id, {
        displayName: name,
        avatarUrl,
      });
      if (!isChatLocked(conversationId)) await prefetchChat(conversationId);
      openConversation(
        {
          id: conversationId,
          initialName: name,
          initialAvatar: avatarUrl ?? undefined,
        },
        { inPlace },
      );
    } catch (error) {
      console.warn('[people] Chat not opened:', error);
      const isOutOfReach = error instanceof ServerError && !error.refused;
      const reason = isOutOfReach ? ` ${error.message}` : '';
      showToast(t('people', 'couldNotOpenChat') + reason, 'error');
    } finally {
      setOpeningId(null);
    }
  }

  return { openingId, openChat };
}
