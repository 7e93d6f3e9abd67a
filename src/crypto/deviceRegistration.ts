import { useAuthStore } from '../services/authStore';
import { keptUntilSignOut } from '../services/keptUntilSignOut';
import { requireUserId } from '../services/signedInUser';
import { sessionIdOf } from '../services/supabase';
import { claimAccountIfFresh } from './accountClaim';
import { registerCurrentDevice } from './deviceService';
import { IdentityKeyService } from './IdentityKeyService';

const registration = keptUntilSignOut(async () => {
  requireUserId();
  // A phone that had lost the account can do nothing for its chats before.
  await claimAccountIfFresh().catch((error: unknown) =>
    console.warn('[SingleDevice] Could not claim the account yet:', error),
  );
  await registerCurrentDevice();
  await IdentityKeyService.syncWithBackend();
});

let registeredSignIn: string | null = null;

/**
 * Makes this device known, with its keys and its sign-in. Before, nobody can hand
 * it a chat key. Once for each sign-in is enough: later calls only do something
 * after a failure.
 */
export function ensureDeviceRegistered(): Promise<void> {
  const { session } = useAuthStore.getState();
  const signIn = sessionIdOf(session?.access_token);
  if (signIn !== registeredSignIn) registration.forget();
  registeredSignIn = signIn;
  return registration.get();
}
