import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useRef, useState } from 'react';

import { whenIdle } from '../../platform/idle';
import { useAuthStore } from '../../services/authStore';
import { isAppAdmin } from './identityVerification';

/**
 * Asked once for each person who signs in and opens the screen; false until the
 * server says so.
 */
export function useIsAppAdmin(): boolean {
  const userId = useAuthStore((state) => state.profile?.id);
  const asked = useRef<string>(undefined);
  const [adminId, setAdminId] = useState<string>();
  useFocusEffect(
    useCallback(() => {
      if (!userId || asked.current === userId) return;
      asked.current = userId;
      void whenIdle()
        .then(isAppAdmin)
        .then((isAdmin) => {
          if (asked.current === userId)
            setAdminId(isAdmin ? userId : undefined);
        });
    }, [userId]),
  );
  return userId !== undefined && adminId === userId;
}
