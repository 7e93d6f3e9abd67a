import { t } from '../i18n';
import { MAX_ACCOUNTS } from './accountSlots';
import { CallInProgressError, PhoneFullError } from './accountSwitch';

/** For the person who wanted to go to another account. */
export function whyNotSwitched(error: unknown): string {
  if (error instanceof PhoneFullError)
    return t('settings', 'accountsFull', { max: MAX_ACCOUNTS });
  return error instanceof CallInProgressError
    ? t('settings', 'finishCallFirst')
    : t('settings', 'switchFailed');
}
