import { CallManager } from '../../calls/CallManager';
import { hideIncomingCall } from '../../calls/incomingNotification';
import { RoomManager } from '../../calls/rooms/RoomManager';
import { useRoomStore } from '../../calls/rooms/roomStore';
import { t } from '../../i18n';
import { callDevice } from '../../platform/callDevice';
import { switchToSlot } from '../../services/accountSwitch';
import { whyNotSwitched } from '../../services/whyNotSwitched';
import { showToast } from '../../store/toasts';
import { findAccountWithCall } from './accountWithCall';
import { followCall, isPresentCall, type NamedCall } from './namedCall';
import { openRoomScreen } from './rooms/openRoom';

type Pressed = { action?: string; seal?: string };

/** True when the application starts anew, and shows it then. */
async function switchTo(call: NamedCall, answers: boolean): Promise<boolean> {
  const account = await findAccountWithCall(call);
  if (account)
    await switchToSlot(account.slot, {
      type: answers ? 'answer_call' : 'open_call',
      ...call,
      userId: account.userId,
    });
  else showToast(t('misc', 'callEnded'));
  return account !== null;
}

/**
 * Does what a button of the phone's own call notifications asks for. A link that comes
 * from elsewhere, and so lacks their seal, only shows the call. True when the call's
 * screen is in front afterwards, or soon: until then nothing else may be seen.
 */
export async function actOnCall(
  { action, seal }: Pressed,
  call: NamedCall,
): Promise<boolean> {
  const { conversationId, invitationId } = call;
  if (!seal || !callDevice.isOwnLink(seal)) action = 'open';
  if (action === 'decline') {
    await CallManager.declineFromNotification(conversationId, invitationId);
    return false;
  }
  if (action === 'hangup') {
    if (isPresentCall(call)) CallManager.hangUp();
    return false;
  }
  const answers = action === 'answer';
  if (await followCall(call, { answers, replace: true })) return true;
  hideIncomingCall();
  return switchTo(call, answers).catch((error: unknown) => {
    showToast(whyNotSwitched(error), 'error');
    return false;
  });
}

/** The same for the group call under way. */
export function actOnRoom({ action, seal }: Pressed, roomId: string): boolean {
  if (action === 'hangup' && seal && callDevice.isOwnLink(seal)) {
    if (useRoomStore.getState().roomId === roomId) RoomManager.leave();
    return false;
  }
  openRoomScreen(roomId, { replace: true });
  return true;
}
