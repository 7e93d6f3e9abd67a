import { useEffect, useState } from 'react';

import { CallManager } from '../../../calls/CallManager';
import type { CallType } from '../../../calls/callStore';
import { prefetchIceServers } from '../../../calls/media/iceServers';
import { IconButton } from '../../../components/IconButton';
import { useTranslation } from '../../../i18n';
import { requireUserId } from '../../../services/signedInUser';
import { showAlert } from '../../../store/dialogs';
import { openNewCallLinkRoom } from '../../calls/rooms/openRoom';
import { StartCallSheet } from '../../calls/StartCallSheet';
import { afterOpening } from '../openChat/afterOpening';
import type { ChatDetails } from '../openChat/useChatDetails';
import { findPeer } from '../openChat/usePeer';

type Props = { conversationId: string; details: ChatDetails };

/** In a chat of two. */
export function ChatCallButtons({
  conversationId,
  details: { peer, name, avatarUrl },
}: Props) {
  const { t } = useTranslation();
  const [isChoosing, setIsChoosing] = useState(false);
  // People who look at a chat may call from it.
  useEffect(() => afterOpening(prefetchIceServers), [conversationId]);

  async function call(callType: CallType) {
    // The chat may have come just now.
    const userId =
      peer?.userId ??
      (await findPeer(conversationId, requireUserId()).catch(() => null));
    if (!userId)
      return showAlert(t('chat', 'cannotCall'), t('chat', 'noParticipant'));
    CallManager.startCall(
      { userId, displayName: name, avatarUrl, conversationId },
      callType,
    );
  }

  return (
    <>
      <IconButton
        variant="narrow"
        icon="videocam-outline"
        label={t('conversation', 'startVideoCall')}
        onPress={() => void call('video')}
      />
      <IconButton
        variant="narrow"
        icon="call-outline"
        label={t('conversation', 'startCall')}
        onPress={() => setIsChoosing(true)}
      />
      <StartCallSheet
        visible={isChoosing}
        onClose={() => setIsChoosing(false)}
        onSelect={(choice) =>
          void (choice === 'link' ? openNewCallLinkRoom() : call(choice))
        }
      />
    </>
  );
}
