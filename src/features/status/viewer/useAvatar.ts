import { useEffect, useState } from 'react';

import { getProfileAvatarsByIds } from '../../../database/dao/profilesDao';
import { refreshProfile } from '../../people/peopleService';

/** Somebody's picture as this phone keeps it, then as the server has it. */
export function useAvatar(userId: string, mayAsk: boolean): string | null {
  const [avatar, setAvatar] = useState<string | null>(null);
  useEffect(() => {
    let isHere = true;
    const show = (url: string | null) => {
      if (isHere) setAvatar(url);
    };
    if (mayAsk)
      refreshProfile(userId).then(
        (profile) => profile && show(profile.avatarUrl),
        () => undefined, // Signed out.
      );
    else
      getProfileAvatarsByIds([userId]).then(
        (kept) => show(kept.get(userId) ?? null),
        () => undefined, // The initials do.
      );
    return () => {
      isHere = false;
    };
  }, [userId, mayAsk]);
  return avatar;
}
