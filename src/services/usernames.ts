import { t } from '../i18n';
import { callProcedure } from './callProcedure';
import { AuthError, USERNAME_PATTERN } from './signInRules';

export function requireUsernameShape(username: string): void {
  if (!USERNAME_PATTERN.test(username))
    throw new AuthError(t('username', 'rules'));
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
