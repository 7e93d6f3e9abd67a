import { t } from '../../i18n';
import { MAX_ACCOUNTS } from '../../services/accountSlots';
import {
  CallInProgressError,
  PhoneFullError,
} from '../../services/accountSwitch';

/** For the person who wanted to go to another account. */
export function whyNotSwitched(error: unknown): string {
  if (error instanceof PhoneFullError)
    return t('settings', 'accountsFull', { max: MAX_ACCOUNTS });
  return error instanceof CallInProgressError
    ? t('settings', 'finishCallFirst')
    : t('settings', 'switchFailed');
}
