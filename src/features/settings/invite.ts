import { t } from '../../i18n';
import { share } from '../../platform/share';
import { withAppLockHeld } from '../../services/appLockHold';
import { useAuthStore } from '../../services/authStore';
import { showToast } from '../../store/toasts';
import { DOWNLOAD_LINK } from './links';

export function inviteMessage(): string {
  const username = useAuthStore.getState().profile?.username;
  return [
    'Join me on Wendral: free messages and calls, end-to-end encrypted, with a free AI assistant.',
    `Download it: ${DOWNLOAD_LINK}`,
    ...(username ? [`Then find me as @${username}.`] : []),
  ].join('\n\n');
}

export async function shareInvite(): Promise<void> {
  const outcome = await withAppLockHeld(() =>
    share.textAsync(inviteMessage()),
  ).catch(() => null);
  if (outcome === 'copied') showToast(t('chat', 'copied'), 'success');
}

/** By text message; where there is none, by whatever the person chooses. */
export async function inviteBySms(number: string): Promise<void> {
  await withAppLockHeld(() => share.smsAsync(number, inviteMessage())).catch(
    shareInvite,
  );
}
