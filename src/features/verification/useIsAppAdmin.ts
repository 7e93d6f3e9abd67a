import { useEffect, useState } from 'react';

import { useAuthStore } from '../../services/authStore';
import { isAppAdmin } from './identityVerification';

/** Asked once for each person who signs in; false until the server says so. */
export function useIsAppAdmin(): boolean {
  const userId = useAuthStore((state) => state.profile?.id);
  const [adminId, setAdminId] = useState<string>();
  useEffect(() => {
    if (!userId) return;
    let current = true;
    void isAppAdmin().then((isAdmin) => {
      if (current) setAdminId(isAdmin ? userId : undefined);
    });
    return () => {
      current = false;
    };
  }, [userId]);
  return userId !== undefined && adminId === userId;
}
