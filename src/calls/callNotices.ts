import { t } from '../i18n';
import { ServerError } from '../services/serverAnswer';
import { showAlert } from '../store/dialogs';
import { showToast } from '../store/toasts';
import type { Call, Notice } from './callState';
import { DeviceError } from './media/ownStreams';

export function sayNotice(notice: Notice, name: string): void {
  switch (notice) {
    case 'busy':
      return showAlert(
        t('callNotice', 'onAnotherCall'),
        t('callNotice', 'busy', { name }),
      );
    case 'declined':
      return showToast(t('callNotice', 'declined', { name }));
    case 'ended':
      return showToast(t('callNotice', 'ended'));
    default:
      showToast(t('callNotice', notice), 'error');
  }
}

/** The server's codes for them; everything else it says is shown as it is. */
const REFUSALS = { CALL1: 'takesNoCalls', CALL2: 'isBlocked' } as const;

/** Why the server doesn't ring for somebody. */
export function refusalOf(
  { cause, message }: ServerError,
  name: string,
): string {
  const code = (cause as { code?: string } | undefined)?.code ?? '';
  return code in REFUSALS
    ? t('callNotice', REFUSALS[code as keyof typeof REFUSALS], { name })
    : message;
}

/** Why a call couldn't be made or answered. */
export function sayFailure({ isCaller, peer }: Call, error: unknown): void {
  const words = () => {
    if (error instanceof DeviceError) return error.message;
    if (error instanceof ServerError && error.refused)
      return refusalOf(error, peer.displayName);
    return t('callNotice', isCaller ? 'notStarted' : 'notAnswered');
  };
  showToast(words(), 'error');
}
