import { useEffect, useState } from 'react';

import { useAuthStore } from '../../../services/authStore';
import { refreshProfile } from '../../people/peopleService';
import { useStatusFeed } from '../tab/feedStore';

/** As the list that led here shows it. */
function knownAvatar(userId: string): string | null {
  const { profile } = useAuthStore.getState();
  if (profile?.id === userId) return profile.avatarUrl ?? null;
  const { authors } = useStatusFeed.getState();
  return authors.find(({ authorId }) => authorId === userId)?.avatarUrl ?? null;
}

/** Somebody's picture as this phone knows it, then as the server has it. */
export function useAvatar(userId: string, mayAsk: boolean): string | null {
  const [avatar, setAvatar] = useState(() => knownAvatar(userId));
  useEffect(() => {
    if (!mayAsk) return;
    let isHere = true;
    refreshProfile(userId).then(
      (profile) => {
        if (isHere && profile) setAvatar(profile.avatarUrl);
      },
      () => undefined, // Signed out.
    );
    return () => {
      isHere = false;
    };
  }, [userId, mayAsk]);
  return avatar;
}
