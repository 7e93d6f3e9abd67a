import { useState } from 'react';

import { t } from '../../i18n';
import { useAuthStore } from '../../services/authStore';
import { AuthError } from '../../services/signInRules';
import { useOnboardingStore } from '../../store/onboardingStore';
import { hasContactsPermission } from '../people/contactDiscovery';
import {
  useFreeUsernames,
  useUsernameStatus,
} from '../people/useUsernameCheck';
import { completeProfileSetup } from './authService';
import { usernameFromName } from './usernameFromName';

/** The name may change with the next key. */
const IDEAS_PAUSE_MS = 600;

/** The name and username of a new account; what the two fields hold and mean. */
export function useProfileForm() {
  const [name, setName] = useState('');
  const [typedUsername, setTypedUsername] = useState<string>();
  const [error, setError] = useState('');
  const [isSaving, setIsSaving] = useState(false);

  // Follows the name until the person has a username of their own in mind.
  const username = typedUsername ?? usernameFromName(name);
  const handle = username.trim();
  const status = useUsernameStatus(handle);
  const ideas = useFreeUsernames(name, {
    isWanted: status === 'taken',
    most: 4,
    pauseMs: IDEAS_PAUSE_MS,
  });
  const isReady =
    name.trim() !== '' && (status === 'available' || status === 'unknown');

  async function save() {
    if (!isReady || isSaving) return;
    setIsSaving(true);
    setError('');
    try {
      await completeProfileSetup(handle, name.trim());
      // Before the profile changes: that is what opens the way on.
      if (!(await hasContactsPermission()))
        useOnboardingStore.getState().setFindFriendsPending(true);
      await useAuthStore.getState().refreshProfile();
      if (!useAuthStore.getState().profile?.needsSetup) return;
      throw new Error('The saved profile could not be read');
    } catch (failure) {
      const refused = failure instanceof AuthError;
      setError(refused ? failure.message : t('profileSetup', 'saveFailed'));
      setIsSaving(false);
    }
  }

  return {
    name,
    setName,
    username,
    setUsername: setTypedUsername,
    status,
    ideas,
    isReady,
    error,
    isSaving,
    save,
  };
}
