import {
  type AuthError as SignInError,
  isAuthRetryableFetchError,
} from '@supabase/supabase-js';

import { t } from '../../i18n';
import { asFreshSignIn } from '../../services/freshSignIn';
import { supabase } from '../../services/supabase';
import { AuthError } from './signInRules';

/**
 * Only a server that answered can say that something was wrong. `text` takes
 * the place of its own words.
 */
export function failure(error: SignInError, text = error.message): Error {
  return isAuthRetryableFetchError(error)
    ? new Error('The server was not reached', { cause: error })
    : new AuthError(text, { cause: error });
}

/** Makes an account for a number that has none yet. */
export async function sendPhoneCode(phone: string): Promise<void> {
  const { error } = await supabase.auth.signInWithOtp({ phone });
  if (error) throw failure(error);
}

/** `phone_change`: the code that confirms a new number of a signed-in account. */
export async function verifyPhoneCode(
  phone: string,
  code: string,
  type: 'sms' | 'phone_change' = 'sms',
): Promise<void> {
  const { error } = await asFreshSignIn(() =>
    supabase.auth.verifyOtp({ phone, token: code.trim(), type }),
  );
  if (error) throw failure(error, t('verify', 'wrongCode'));
}
