import { usePathname } from 'expo-router';
import { useEffect } from 'react';

import { CallManager } from '../../calls/CallManager';
import { useCallStore } from '../../calls/callStore';
import { joinedRoomId, useRoomStore } from '../../calls/rooms/roomStore';
import { useIsCallInPill } from '../../calls/useIsCallInPill';
import { t } from '../../i18n';
import { isCallAbove, useAppLockState } from '../../store/appLockState';
import { showPassingAlert } from '../../store/dialogs';
import { showToast } from '../../store/toasts';
import { useSystemPip } from './kit/useSystemPip';
import { CallPip } from './mini/CallPip';
import { MiniCall } from './mini/MiniCall';
import { RoomPip } from './rooms/RoomPip';

/** Screens that show the call themselves. The tab of all calls is none. */
const CALL_SCREEN = /^\/(call(-action)?|room(-invite)?)(\/|$)/;

/**
 * What is seen of the running call over every other screen. Somebody may call during a
 * group call: that comes first.
 */
export function CallMiniOverlay() {
  const isElsewhere = !CALL_SCREEN.test(usePathname());
  const isInPill = useIsCallInPill();
  const peer = useCallStore((call) => call.peer);
  const isInRoom = useRoomStore((room) => joinedRoomId(room) !== null);
  const isInPip = useSystemPip();
  useVideoQuestion();
  const isRoomElsewhere = isElsewhere && isInRoom && !peer;
  useEffect(
    () => (isRoomElsewhere ? tellFailure : undefined),
    [isRoomElsewhere],
  );

  if (isInPip && isRoomElsewhere) return <RoomPip />;
  if (!isElsewhere || !peer) return null;
  if (isInPip) return <CallPip peer={peer} />;
  return isInPill ? null : <MiniCall peer={peer} />;
}

/** Why the call has ended, where no screen of it is there to say so. */
function tellFailure(): void {
  const { failure, patch } = useRoomStore.getState();
  if (!failure || isCallAbove()) return;
  patch({ failure: null });
  showToast(failure.message, 'error');
}

/** They would like to see each other: asked wherever the person sees it. */
function useVideoQuestion() {
  const isAsked = useCallStore((call) => call.videoUpgradeRequested);
  // The question goes along with the call, above the lock and back.
  const isAbove = useAppLockState(({ callAbove }) => callAbove);
  useEffect(() => {
    if (!isAsked) return;
    const { peer } = useCallStore.getState();
    const answer = (accept: boolean) => () =>
      CallManager.respondToVideoUpgrade(accept);
    return showPassingAlert(
      t('call', 'switchToVideo'),
      t('call', 'wantsVideo', {
        name: peer?.displayName || t('call', 'otherPerson'),
      }),
      [
        {
          text: t('call', 'stayVoice'),
          style: 'cancel',
          onPress: answer(false),
        },
        { text: t('call', 'turnOnVideo'), onPress: answer(true) },
      ],
    );
  }, [isAsked, isAbove]);
}
