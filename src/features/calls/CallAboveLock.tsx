import { useEffect } from 'react';
import { GestureHandlerRootView } from 'react-native-gesture-handler';

import { isUnanswered } from '../../calls/callStore';
import { DialogHost } from '../../components/OvuDialog';
import { PermissionPrimerHost } from '../../components/PermissionPrimer';
import { TopWindow } from '../../components/TopWindow';
import { AboveLockContext } from '../../components/useOpensUnlocked';
import { dropAlertsAboveLock } from '../../store/dialogs';
import { dropPrimersAboveLock } from '../../store/permissionPrimers';
import { leaveCallScreen } from './callScreens';
import { IncomingCallScreen } from './IncomingCallScreen';
import { useShownCall } from './kit/useShownCall';
import { VideoCallScreen } from './VideoCallScreen';
import { VoiceCallScreen } from './VoiceCallScreen';

const SCREENS = {
  incoming: IncomingCallScreen,
  audio: VoiceCallScreen,
  video: VideoCallScreen,
};

/**
 * A call where no screen would be seen. Whoever is called needs no PIN to talk, and
 * reaches nothing else without it; and a photo that is being edited stays open.
 */
export function CallAboveLock() {
  const Screen =
    SCREENS[
      useShownCall((call) => (isUnanswered(call) ? 'incoming' : call.callType))
    ];
  useEffect(
    () => () => {
      dropAlertsAboveLock();
      dropPrimersAboveLock();
    },
    [],
  );
  return (
    <TopWindow withDialogs isLeaving={false} onBack={leaveCallScreen}>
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
