import { t } from '../../i18n';
import { notifications } from '../../platform/notifications';
import type { SlotAccount } from '../../services/accountSlots';
import { isChatHidden } from '../../services/lockedChats';
import {
  APP_NAME,
  postNotification,
} from '../../services/notificationChannels';
import { signedInUserId } from '../../services/signedInUser';
import { inTurn, under } from '../incomingNotification';
import type { RoomInvite } from './roomStore';
import { titleOf } from './roomTitle';

/** Two accounts of this phone may be in one group. */
const idOf = (roomId: string, userId = signedInUserId()) =>
  `room:${roomId}:${userId}`;

/** In a locked chat it says neither who calls nor where. */
function textOf(invite: RoomInvite, isHidden: boolean) {
  const { callType, fromName: name } = invite;
  const isVideo = callType === 'video';
  if (isHidden)
    return {
      title: APP_NAME,
      body: t('callNotification', isVideo ? 'video' : 'voice'),
    };
  return {
    title: titleOf(invite),
    body: t('roomInvite', isVideo ? 'startedVideo' : 'startedVoice', { name }),
  };
}

/**
 * A tap on it leads into the room. `other`: the account of this phone that is invited,
 * if it isn't the present one.
 */
export const showRoomInvite = (invite: RoomInvite, other?: SlotAccount) =>
  inTurn(async () => {
    const { conversationId, roomId } = invite;
    const isHidden =
      conversationId !== '' &&
      (await isChatHidden(conversationId, other?.slot));
    const { title, body } = textOf(invite, isHidden);
    await postNotification({
      identifier: idOf(roomId, other?.userId),
      title: under(title, other),
      body,
      data: {
        kind: 'group_call',
        conversationId,
        roomId,
        recipientId: other?.userId ?? signedInUserId() ?? undefined,
        forAccountSlot: other?.slot,
      },
      channel: 'calls-ringtone-v2',
    });
  });

export const hideRoomInvite = (roomId: string) =>
  inTurn(() => notifications.dismissAsync(idOf(roomId)));
