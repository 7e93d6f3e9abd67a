import { usePathname } from 'expo-router';
import { useEffect } from 'react';

import { CallManager } from '../../calls/CallManager';
import { isUnanswered, useCallStore } from '../../calls/callStore';
import { joinedRoomId, useRoomStore } from '../../calls/rooms/roomStore';
import { t } from '../../i18n';
import { useAppLockState } from '../../store/appLockState';
import { showPassingAlert } from '../../store/dialogs';
import { useSystemPip } from './kit/useSystemPip';
import { CallPip } from './mini/CallPip';
import { MiniCall } from './mini/MiniCall';
import { ReturnToCallBar } from './mini/ReturnToCallBar';
import { RoomPill } from './rooms/RoomPill';
import { RoomPip } from './rooms/RoomPip';

/** Screens that show the call themselves. The tab of all calls is none. */
const CALL_SCREEN = /^\/(call(-action)?|room(-invite)?)(\/|$)/;

/**
 * The running call, within reach of every screen. Somebody may call during a group
 * call: that comes first.
 */
export function CallMiniOverlay() {
  const isElsewhere = !CALL_SCREEN.test(usePathname());
  const isVideoOn = useCallStore(
    (call) => call.callType === 'video' && !isUnanswered(call),
  );
  const peer = useCallStore((call) => call.peer);
  const isInRoom = useRoomStore((room) => joinedRoomId(room) !== null);
  const isInPip = useSystemPip();
  useVideoQuestion();

  if (!isElsewhere) return null;
  if (!peer) return isInPip && isInRoom ? <RoomPip /> : <RoomPill />;
  if (isInPip) return <CallPip peer={peer} />;
  return isVideoOn ? <MiniCall peer={peer} /> : <ReturnToCallBar peer={peer} />;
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
