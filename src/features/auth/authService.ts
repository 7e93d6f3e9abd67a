import { t } from '../../i18n';
import { keyValueStore } from '../../platform/keyValueStore';
import { asFreshSignIn } from '../../services/freshSignIn';
import { answerOf, ServerError } from '../../services/serverAnswer';
import { isSignInGone, supabase } from '../../services/supabase';
import { restartApp } from '../../services/restartApp';
import { SIGNING_OUT_KEY } from '../../services/signOutHooks';
import { leaveSlot } from './leaveSlot';
import { failure, verifyPhoneCode } from './phoneCode';
import { AuthError, USERNAME_PATTERN } from './signInRules';

const MIN_PASSWORD = 10;
const MAX_PASSWORD = 128;

async function callProcedure(
  name: string,
  values: Record<string, unknown>,
  text?: string,
): Promise<unknown> {
  try {
    return answerOf(await supabase.rpc(name, values));
  } catch (error) {
    if (!(error instanceof ServerError && error.refused)) throw error;
    throw new AuthError(text ?? error.message, { cause: error });
  }
}

export async function login({
  username,
  password,
}: {
  username: string;
  password: string;
}): Promise<void> {
  requireUsernameShape(username);
  const wrong = t('signIn', 'wrongLogin');
  const email = await callProcedure(
    'resolve_username',
    { candidate: username },
    wrong,
  );
  if (typeof email !== 'string') throw new AuthError(wrong);
  const { error } = await asFreshSignIn(() =>
    supabase.auth.signInWithPassword({ email, password }),
  );
  if (error) throw failure(error, wrong);
}

function requireUsernameShape(username: string): void {
  if (!USERNAME_PATTERN.test(username))
    throw new AuthError(t('username', 'rules'));
}

function requirePasswordShape({ length }: string): void {
  if (length < MIN_PASSWORD || length > MAX_PASSWORD)
    throw new AuthError(
      t('signIn', 'passwordLength', { min: MIN_PASSWORD, max: MAX_PASSWORD }),
    );
}

export async function checkUsernameAvailable(
  candidate: string,
): Promise<boolean> {
  requireUsernameShape(candidate);
  return Boolean(await callProcedure('username_available', { candidate }));
}

/** Those of the candidates that are free. */
export async function availableUsernames(
  candidates: string[],
): Promise<string[]> {
  const free = await callProcedure('available_usernames', { candidates });
  return Array.isArray(free)
    ? candidates.filter((candidate) => free.includes(candidate))
    : [];
}

export async function completeProfileSetup(
  username: string,
  displayName: string,
): Promise<void> {
  requireUsernameShape(username);
  await callProcedure('complete_profile_setup', {
    new_username: username,
    new_display_name: displayName,
  });
}

async function signedInUser() {
  const { data, error } = await supabase.auth.getUser();
  if (error) throw failure(error, 'Not authenticated.');
  return data.user;
}

/** Texts a code to the account's own number and answers the number. */
export async function sendReauthCode(): Promise<string> {
  const { phone: stored } = await signedInUser();
  if (!stored) throw new AuthError('No phone number on this account.');
  const phone = stored.startsWith('+') ? stored : `+${stored}`;
  const { error } = await supabase.auth.signInWithOtp({
    phone,
    options: { shouldCreateUser: false },
  });
  if (error) throw failure(error);
  return phone;
}

async function confirmPassword(password: string, wrong: string): Promise<void> {
  const { email } = await signedInUser();
  if (!email) throw new AuthError('Not authenticated.');
  const { error } = await supabase.auth.signInWithPassword({ email, password });
  if (error) throw failure(error, wrong);
}

export async function changePassword(
  current: string,
  next: string,
): Promise<void> {
  requirePasswordShape(next);
  await confirmPassword(current, t('accountScreen', 'wrongCurrentPassword'));
  const { error } = await supabase.auth.updateUser({ password: next });
  if (error) throw failure(error);
}

export async function resetPasswordWithRecoveryKey({
  username,
  recoveryKey,
  newPassword,
}: {
  username: string;
  recoveryKey: string;
  newPassword: string;
}): Promise<void> {
  requirePasswordShape(newPassword);
  await callProcedure(
    'reset_password_with_recovery_key',
    {
      account_username: username,
      recovery_key: recoveryKey,
      new_password: newPassword,
    },
    t('signIn', 'wrongRecoveryKey'),
  );
}

export async function deleteAccount(password: string): Promise<void> {
  await confirmPassword(password, t('accountScreen', 'wrongPassword'));
  await deleteSignedInAccount();
}

export async function deleteAccountWithCode(
  phone: string,
  code: string,
): Promise<void> {
  await verifyPhoneCode(phone, code);
  await deleteSignedInAccount();
}

async function deleteSignedInAccount(): Promise<void> {
  keyValueStore.setItem(SIGNING_OUT_KEY, 'deleting');
  try {
    await callProcedure('delete_own_account', {});
  } catch (error) {
    // The account may have gone before the answer came.
    if (!(await isSignInGone())) {
      keyValueStore.removeItem(SIGNING_OUT_KEY);
      throw error;
    }
  }
  keyValueStore.setItem(SIGNING_OUT_KEY, 'local');
  const { error } = await supabase.auth.signOut({ scope: 'local' });
  await leaveSlot();
  // The account is gone; a session that couldn't end must not stay on screen.
  if (error) await restartApp();
}
