import { useEffect } from 'react';

import {
  joinedRoomId,
  type RoomInvite,
  useRoomStore,
} from '../../../calls/rooms/roomStore';
import { useTranslation } from '../../../i18n';
import { isCallAbove } from '../../../store/appLockState';
import { showToast } from '../../../store/toasts';
import { openCallScreen } from '../callScreens';
import { PillCaption, ReturnPill } from '../mini/ReturnPill';

type Props = { isOnLock?: boolean };

/** Leads back to the group call that this phone is in, or rings for. */
export function RoomPill({ isOnLock }: Props) {
  const isJoined = useRoomStore((room) => joinedRoomId(room) !== null);
  const invite = useRoomStore((room) => room.invite);
  if (isJoined) return <Joined isOnLock={isOnLock} />;
  return invite && <Invited isOnLock={isOnLock} invite={invite} />;
}

/** Why the call has ended, where no screen of it is there to say so. */
function tellFailure(): void {
  const { failure, patch } = useRoomStore.getState();
  if (!failure || isCallAbove()) return;
  patch({ failure: null });
  showToast(failure.message, 'error');
}

/** With how many are in it. */
function Joined({ isOnLock }: Props) {
  const { t } = useTranslation();
  useEffect(() => tellFailure, []);
  // It isn't known yet where somebody came by a link.
  const title = useRoomStore((room) => room.title) || t('chat', 'groupCall');
  const others = useRoomStore((room) => room.participants.length);
  return (
    <ReturnPill
      isOnLock={isOnLock}
      icon="people"
      text={title}
      label={t('call', 'returnTo', { title })}
      onPress={() => openCallScreen()}
    >
      <PillCaption>{others + 1}</PillCaption>
    </ReturnPill>
  );
}

function Invited({ isOnLock, invite }: Props & { invite: RoomInvite }) {
  const { t } = useTranslation();
  const name = invite.fromName;
  return (
    <ReturnPill
      isOnLock={isOnLock}
      icon="people"
      text={t('call', 'isCalling', { name })}
      label={t('call', 'isCallingTap', { name })}
      onPress={() => openCallScreen()}
    />
  );
}
