import { t } from '../../i18n';
import { isOutOfRoom } from '../../platform/outOfRoom';

/** A phone without room can be helped, whatever that has led to. */
export const namingNoRoom = (error: unknown): unknown =>
  isOutOfRoom(error)
    ? new Error(t('backup', 'noRoom'), { cause: error })
    : error;
