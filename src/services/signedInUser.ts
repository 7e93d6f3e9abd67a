import { t } from '../i18n';
import { useAuthStore } from './authStore';

/** Whose account this is, without asking the network. */
export const signedInUserId = (): string | null =>
  useAuthStore.getState().session?.user.id ?? null;

/** The number of that account; empty where it has none. */
export const signedInPhone = (): string =>
  useAuthStore.getState().session?.user.phone ?? '';

export function requireUserId(): string {
  const userId = signedInUserId();
  if (userId === null) throw new Error('Not authenticated');
  return userId;
}

/**
 * For work that ends later than it began: what was fetched for one person must
 * not be written into the data of the next.
 */
export function requireStill(userId: string): void {
  if (signedInUserId() !== userId) throw new Error(t('signedOut', 'title'));
}
