import { useRoomStore } from '../../../calls/rooms/roomStore';
import { useTranslation } from '../../../i18n';
import { PillCaption, ReturnPill } from '../mini/ReturnPill';
import { openRoomScreen } from './openRoom';

type Props = { roomId: string; isOnLock?: boolean };

/** The group call that goes on, and how many are in it. */
export function RoomPill({ roomId, isOnLock }: Props) {
  const { t } = useTranslation();
  // It isn't known yet where somebody came by a link.
  const title = useRoomStore((room) => room.title) || t('chat', 'groupCall');
  const others = useRoomStore((room) => room.participants.length);
  return (
    <ReturnPill
      isOnLock={isOnLock}
      icon="people"
      text={title}
      label={t('call', 'returnTo', { title })}
      onPress={() => openRoomScreen(roomId)}
    >
      <PillCaption>{others + 1}</PillCaption>
    </ReturnPill>
  );
}
