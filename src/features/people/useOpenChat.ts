import { useState } from 'react';

import { t } from '../../i18n';
import { ServerError } from '../../services/serverAnswer';
import { signedInUserId } from '../../services/signedInUser';
import { showToast } from '../../store/toasts';
import { prefetchChat } from '../../sync/chatWarmup';
import { openDirectConversation } from '../../sync/conversationStore';
import { isChatLocked } from '../chat/lock/chatLock';
import { noteScreen, openConversation } from '../chat/openConversation';

export type Person = {
  id: string;
  name: string;
  avatarUrl: string | null;
  /** What is quoted in the answer that is begun there. */
  statusReply?: string;
};

/** The chat with a person, made if needed, and what opens it. */
export async function prepareChat({
  id,
  name,
  avatarUrl,
  statusReply,
}: Person) {
  const conversationId = await openDirectConversation(id, {
    displayName: name,
    avatarUrl,
  });
  if (!isChatLocked(conversationId)) await prefetchChat(conversationId);
  return (where: { inPlace: boolean }) =>
    openConversation(
      {
        id: conversationId,
        initialName: name,
        initialAvatar: avatarUrl ?? undefined,
        statusReply,
      },
      where,
    );
}

/**
 * Opens the chat with a person: over this screen, or in its place when it was
 * only there to choose somebody. One at a time.
 */
export function useOpenChat({ inPlace = false } = {}) {
  const [openingId, setOpeningId] = useState<string | null>(null);

  async function openChat(person: Person) {
    const { id } = person;
    if (openingId !== null) return;
    if (id === signedInUserId()) return showToast(t('addPeople', 'ownNumber'));
    setOpeningId(id);
    const isStillHere = noteScreen();
    try {
      const open = await prepareChat(person);
      if (isStillHere()) open({ inPlace });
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
