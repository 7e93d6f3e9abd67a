import { useState } from 'react';

import { CallManager } from '../../calls/CallManager';
import type { CallType } from '../../calls/callStore';
import { t } from '../../i18n';
import { isChatLocked, mayNameChat } from '../../services/chatLock';
import { noteScreen, openConversation } from '../../services/openConversation';
import { ServerError } from '../../services/serverAnswer';
import { signedInUserId } from '../../services/signedInUser';
import { showToast } from '../../store/toasts';
import { prefetchChat } from '../../sync/chatWarmup';
import { openDirectConversation } from '../../sync/conversationStore';

export type Person = {
  id: string;
  name: string;
  avatarUrl: string | null;
  /** What is quoted in the answer that is begun there. */
  statusReply?: string;
};

const findChat = ({ id, name, avatarUrl }: Person): Promise<string> =>
  openDirectConversation(id, { displayName: name, avatarUrl });

/** The chat with a person, made if needed, and what opens it. */
export async function prepareChat(person: Person) {
  const { name, avatarUrl, statusReply } = person;
  const conversationId = await findChat(person);
  if (!isChatLocked(conversationId)) await prefetchChat(conversationId);
  return (where: { inPlace: boolean }) =>
    openConversation(
      {
        id: conversationId,
        initialName: mayNameChat(conversationId) ? name : undefined,
        initialAvatar: avatarUrl ?? undefined,
        statusReply,
      },
      where,
    );
}

async function prepareCall(person: Person, callType: CallType) {
  const { id, name, avatarUrl } = person;
  const conversationId = await findChat(person);
  return () =>
    CallManager.startCall(
      { userId: id, displayName: name, avatarUrl, conversationId },
      callType,
    );
}

/**
 * Opens the chat with a person, over this screen, or in its place when it was only
 * there to choose somebody; or calls them. One at a time.
 */
export function useReachPerson({ inPlace = false } = {}) {
  const [openingId, setOpeningId] = useState<string | null>(null);

  async function reach(
    person: Person,
    prepare: () => Promise<() => void>,
    failed: string,
  ) {
    if (openingId !== null) return;
    if (person.id === signedInUserId())
      return showToast(t('addPeople', 'ownNumber'));
    setOpeningId(person.id);
    const isStillHere = noteScreen();
    try {
      const open = await prepare();
      if (isStillHere()) open();
    } catch (error) {
      console.warn('[people] Not reached:', error);
      const isOutOfReach = error instanceof ServerError && !error.refused;
      const reason = isOutOfReach ? ` ${error.message}` : '';
      showToast(failed + reason, 'error');
    } finally {
      setOpeningId(null);
    }
  }

  return {
    /** Whose chat or call is on its way. */
    openingId,
    openChat: (person: Person) =>
      reach(
        person,
        async () => {
          const open = await prepareChat(person);
          return () => open({ inPlace });
        },
        t('people', 'couldNotOpenChat'),
      ),
    callPerson: (person: Person, callType: CallType) =>
      reach(
        person,
        () => prepareCall(person, callType),
        t('people', 'couldNotStartCall'),
      ),
  };
}
