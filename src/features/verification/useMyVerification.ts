import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useState } from 'react';

import { RealtimeManager } from '../../services/RealtimeManager';
import { onBackOnline } from '../../store/networkStore';
import { getMyVerification, type MyVerification } from './identityVerification';

/** `request`: undefined until the server has said whether there is one. */
export function useMyVerification() {
  const [request, setRequest] = useState<MyVerification | null>();
  const [hasFailed, setHasFailed] = useState(false);

  const load = useCallback(async (): Promise<void> => {
    setHasFailed(false);
    try {
      setRequest(await getMyVerification());
    } catch (error) {
      console.warn('[settings] Could not read the identity request:', error);
      setHasFailed(true);
    }
  }, []);

  useFocusEffect(
    useCallback(() => {
      const reload = () => void load();
      reload();
      const stops = [
        onBackOnline(reload),
        RealtimeManager.subscribeToInboxEvent('identity_review', reload),
      ];
      return () => stops.forEach((stop) => stop());
    }, [load]),
  );
  /** Also when the line breaks now: nobody is to ask twice. */
  const noteSent = () =>
    setRequest({
      status: 'pending',
      rejectReason: null,
      createdAt: new Date().toISOString(),
    });
  return { request, hasFailed, load, noteSent };
}
