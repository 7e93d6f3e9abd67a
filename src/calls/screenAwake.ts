import { callDevice } from '../platform/callDevice';
import { keepAwake } from '../platform/keepAwake';
import { isAnyCallOn } from './anyCall';
import { useCallStore } from './callStore';
import { useRoomStore } from './rooms/roomStore';

let isStarted = false;
let sent = '';
/** Where the phone has nothing of its own for calls. */
let letSleep: (() => void) | undefined;

function follow(): void {
  const { status, callType, isSpeakerOn } = useCallStore.getState();
  const awake = isAnyCallOn();
  const atEar = status === 'active' && callType === 'audio' && !isSpeakerOn;
  const now = `${awake} ${atEar}`;
  if (now === sent) return;
  sent = now;
  const phoneDoes = callDevice.setCallScreenAwake(awake, atEar);
  if (awake && !phoneDoes) return void (letSleep ??= keepAwake());
  letSleep?.();
  letSleep = undefined;
}

/** The screen stays on during calls, and goes dark at the ear. */
export function startCallScreenAwake(): void {
  if (isStarted) return;
  isStarted = true;
  useCallStore.subscribe(follow);
  useRoomStore.subscribe(follow);
  follow();
}
