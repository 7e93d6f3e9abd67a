import { useEffect } from 'react';
import { GestureHandlerRootView } from 'react-native-gesture-handler';

import { isUnanswered, useCallStore } from '../../calls/callStore';
import { joinedRoomId, useRoomStore } from '../../calls/rooms/roomStore';
import { DialogHost } from '../../components/OvuDialog';
import { PermissionPrimerHost } from '../../components/PermissionPrimer';
import { TopWindow } from '../../components/TopWindow';
import { AboveLockContext } from '../../components/useOpensUnlocked';
import { dropAlertsAboveLock } from '../../store/dialogs';
import { dropPrimersAboveLock } from '../../store/permissionPrimers';
import { useTranslation } from '../../i18n';
import { leaveCallScreen } from './callScreens';
import { IncomingCallScreen } from './IncomingCallScreen';
import { useAsItWas } from './kit/useAsItWas';
import { RoomInviteScreen } from './rooms/RoomInviteScreen';
import { RoomScreen } from './rooms/RoomScreen';
import { VideoCallScreen } from './VideoCallScreen';
import { VoiceCallScreen } from './VoiceCallScreen';

const SCREENS = {
  incoming: IncomingCallScreen,
  audio: VoiceCallScreen,
  video: VideoCallScreen,
  room: RoomScreen,
  invite: RoomInviteScreen,
};

type Shown = keyof typeof SCREENS;

/** What goes on or rings. After its end that stays, and closes by itself. */
function useShownScreen(): Shown {
  const call = useCallStore((present): Shown | null => {
    if (present.status === 'idle') return null;
    return isUnanswered(present) ? 'incoming' : present.callType;
  });
  const room = useRoomStore((present): Shown | null =>
    joinedRoomId(present) === null ? present.invite && 'invite' : 'room',
  );
  const present = call ?? room;
  return useAsItWas(present, present === null) ?? 'audio';
}

/**
 * A call where no screen would be seen. Whoever is called needs no PIN to talk, and
 * reaches nothing else without it; and a photo that is being edited stays open.
 */
export function CallAboveLock() {
  const { t } = useTranslation();
  const Screen = SCREENS[useShownScreen()];
  useEffect(
    () => () => {
      dropAlertsAboveLock();
      dropPrimersAboveLock();
    },
    [],
  );
  return (
    <TopWindow
      label={t('people', 'call')}
      withDialogs
      isLeaving={false}
      onBack={leaveCallScreen}
    >
      <AboveLockContext value={true}>
        <GestureHandlerRootView style={{ flex: 1 }}>
          <Screen />
          <DialogHost aboveLock />
          <PermissionPrimerHost aboveLock />
        </GestureHandlerRootView>
      </AboveLockContext>
    </TopWindow>
  );
}
