import {
  joinedRoomId,
  type RoomInvite,
  useRoomStore,
} from '../../../calls/rooms/roomStore';
import { useTranslation } from '../../../i18n';
import { openCallScreen } from '../callScreens';
import { PillCaption, ReturnPill } from './ReturnPill';

/** Leads back to the group call that this phone is in, or rings for. */
export function RoomPill() {
  const isJoined = useRoomStore((room) => joinedRoomId(room) !== null);
  const invite = useRoomStore((room) => room.invite);
  if (isJoined) return <Joined />;
  return invite && <Invited invite={invite} />;
}

/** With how many are in it. */
function Joined() {
  const { t } = useTranslation();
  // It isn't known yet where somebody came by a link.
  const title = useRoomStore((room) => room.title) || t('chat', 'groupCall');
  const others = useRoomStore((room) => room.participants.length);
  return (
    <ReturnPill
      icon="people"
      text={title}
      label={t('call', 'returnTo', { title })}
      onPress={() => openCallScreen()}
    >
      <PillCaption>{others + 1}</PillCaption>
    </ReturnPill>
  );
}

function Invited({ invite }: { invite: RoomInvite }) {
  const { t } = useTranslation();
  const name = invite.fromName;
  return (
    <ReturnPill
      icon="people"
      text={t('call', 'isCalling', { name })}
      label={t('call', 'isCallingTap', { name })}
      onPress={() => openCallScreen()}
    />
  );
}
