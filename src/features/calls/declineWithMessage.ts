import { CallManager } from '../../calls/CallManager';
import { t } from '../../i18n';
import { signedInUserId } from '../../services/signedInUser';
import { showAlert } from '../../store/dialogs';
import { showToast } from '../../store/toasts';
import { processQueueOnce } from '../../sync/messageQueue';
import { insertOutgoingMessage } from '../../sync/outgoingMessages';
import { openChatOfCall } from './callScreens';

const REPLIES = ['quickLater', 'quickBusy', 'quickOnWay', 'quickText'] as const;

type Ringing = { callId: string | null; conversationId: string };

async function send(
  conversationId: string,
  senderId: string,
  content: string,
): Promise<void> {
  try {
    await insertOutgoingMessage({ conversationId, senderId, content });
    void processQueueOnce();
    showToast(t('call', 'messageSent'), 'success');
  } catch (error) {
    console.warn('[calls] Could not store a quick reply:', error);
    showToast(t('call', 'messageNotSent'), 'error');
  }
}

/** Lets the person say why they don't answer; until they choose, it rings on. */
export function declineWithMessage({ callId, conversationId }: Ringing): void {
  const userId = signedInUserId();
  if (userId === null) return;
  const decline = () => CallManager.declineCall(callId ?? undefined);
  showAlert(t('call', 'replyWithMessage'), undefined, [
    ...REPLIES.map((key) => ({
      text: t('call', key),
      icon: 'chatbubble-outline' as const,
      onPress: () => {
        decline();
        void send(conversationId, userId, t('call', key));
      },
    })),
    {
      text: t('call', 'writeOwn'),
      icon: 'pencil-outline',
      onPress: () => {
        decline();
        openChatOfCall(conversationId);
      },
    },
    { text: t('common', 'cancel'), style: 'cancel' },
  ]);
}
