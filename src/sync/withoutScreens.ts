import { readLocalOwner } from '../database/dao/localAccountDao';
import { initI18n } from '../i18n';
import { sodium } from '../platform/sodium';
import { useAuthStore } from '../services/authStore';
import { signedInUserId } from '../services/signedInUser';
import { isSigningOut, onSignOut } from '../services/signOutHooks';

/** Asked once: their data stays theirs until they sign out. */
let knownOwner: string | null = null;
onSignOut(() => {
  knownOwner = null;
});

/**
 * Makes the signed-in account ready for work that the system has started the
 * script for: its texts, its sign-in, its database, its keys. Asks no network, and
 * changes nothing where the screens are up, or come up meanwhile.
 *
 * Gives whose account it is; null where nobody is signed in, or the data isn't
 * theirs yet. Fails where the database can't be opened.
 */
export async function readyAccount(): Promise<string | null> {
  await Promise.all([
    initI18n(),
    sodium.ready,
    signedInUserId() ?? useAuthStore.getState().restore(),
  ]);
  const userId = signedInUserId();
  if (userId === null || isSigningOut()) return null;
  if (knownOwner !== userId && (await readLocalOwner())?.userId === userId)
    knownOwner = userId;
  return knownOwner === userId ? userId : null;
}
