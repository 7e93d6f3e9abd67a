import { t } from '../i18n';
import { share } from '../platform/share';
import { showToast } from '../store/toasts';
import { withAppLockHeld } from './appLockHold';

/** Offers a text to other applications; people may change their mind there. */
export async function shareText(text: string): Promise<void> {
  const outcome = await withAppLockHeld(() => share.textAsync(text)).catch(
    () => null,
  );
  if (outcome === 'copied') showToast(t('chat', 'copied'), 'success');
}
