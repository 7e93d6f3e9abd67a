import { useRoomStore } from '../../../calls/rooms/roomStore';
import { useTranslation } from '../../../i18n';
import { useAuthStore } from '../../../services/authStore';
import { useShownRoom } from './useShownRoom';

/** Instead of a participant's key: whoever holds the phone. */
export const SELF = 'self';

/** Redraws when something changes about this person, and for nobody else. */
export function useRoomPerson(key: string) {
  const { t } = useTranslation();
  const isSelf = key === SELF;
  const profile = useAuthStore((state) => (isSelf ? state.profile : null));
  const streamUrl = useRoomStore((room) => {
    if (room.callType !== 'video') return null;
    if (isSelf) return room.isCameraOn ? room.localStreamUrl : null;
    const other = room.participants.find((one) => one.key === key);
    // What is left of a lost picture is black, or long past.
    return other && !other.cameraOff && !other.isLost ? other.streamUrl : null;
  });
  const shown = useShownRoom((room) => {
    const other = room.participants.find((one) => one.key === key);
    return {
      name: other?.name ?? '',
      avatarUrl: other?.avatarUrl ?? null,
      isLost: other?.isLost ?? false,
      isMuted: isSelf ? room.isMuted : (other?.muted ?? false),
      isHandRaised: isSelf ? room.handRaised : (other?.handRaised ?? false),
    };
  });
  const you = t('chat', 'you');
  return {
    ...shown,
    isSelf,
    /** Of what can be seen of them just now. */
    streamUrl,
    name: isSelf ? profile?.displayName || you : shown.name,
    avatarUrl: isSelf ? (profile?.avatarUrl ?? null) : shown.avatarUrl,
    title: isSelf ? you : shown.name || t('call', 'connecting'),
  };
}

export type RoomPerson = ReturnType<typeof useRoomPerson>;
