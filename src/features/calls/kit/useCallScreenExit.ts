import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback } from 'react';

import {
  formatCallDuration,
  useCallStore,
  type CallStatus,
} from '../../../calls/callStore';
import { t } from '../../../i18n';
import { leaveCallScreen } from '../callScreens';

/** Long enough to read how long they talked. */
const AFTER_TALKING_MS = 1_200;
const OTHERWISE_MS = 300;

/**
 * Closes a call's screen soon after the call, which it says meanwhile. Only the
 * one in front: going back from there would close what covers it.
 */
export function useCallScreenExit(status: CallStatus) {
  const ended = status === 'idle';
  const lastCall = useCallStore((state) => state.lastCall);
  useFocusEffect(
    useCallback(() => {
      if (!ended) return;
      const { lastCall: talked, patch } = useCallStore.getState();
      const timer = setTimeout(
        () => {
          patch({ lastCall: null });
          leaveCallScreen();
        },
        talked ? AFTER_TALKING_MS : OTHERWISE_MS,
      );
      return () => clearTimeout(timer);
    }, [ended]),
  );
  return {
    ended,
    endedDurationMs: ended ? (lastCall?.durationMs ?? null) : null,
  };
}

export const callEndedLabel = (durationMs: number | null): string =>
  durationMs
    ? t('call', 'callEndedAfter', { duration: formatCallDuration(durationMs) })
    : t('call', 'callEnded');
