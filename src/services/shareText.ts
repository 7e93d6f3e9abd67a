import { t } from '../i18n';
import { share } from '../platform/share';
import { showToast } from '../store/toasts';
import { inOtherApp } from './appLockHold';

/** Offers a text to other applications; people may change their mind there. */
export async function shareText(
  text: string,
  /** What to tell them where there is nothing to offer it to. */
  failure?: string,
): Promise<void> {
  const outcome = await inOtherApp(() => share.textAsync(text)).catch(
    () => null,
  );
  if (outcome === 'copied') showToast(t('chat', 'copied'), 'success');
  if (outcome === null && failure) showToast(failure, 'error');
}
