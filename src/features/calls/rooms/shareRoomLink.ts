import { RoomManager } from '../../../calls/rooms/RoomManager';
import { t } from '../../../i18n';
import { shareText } from '../../../services/shareText';

/** Whoever gets the link can join. Says so when it can't be shared. */
export const shareRoomLink = (roomId: string): Promise<void> =>
  shareText(
    t('room', 'joinMyCall', { link: RoomManager.linkFor(roomId) }),
    t('room', 'shareFailed'),
  );
