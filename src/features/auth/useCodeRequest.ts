import { useState } from 'react';

import { AuthError, waitSecondsFromError } from '../../services/signInRules';
import { useCountdown } from './useCountdown';

/**
 * Asks for a code by text message, once at a time. A server that wants to be
 * left alone for a while starts the wait; any other failure is told.
 */
export function useCodeRequest(failed: string, firstWait = 0) {
  const [error, setError] = useState('');
  const [isSending, setIsSending] = useState(false);
  const [wait, startWait] = useCountdown(firstWait);

  async function request(send: () => Promise<void>): Promise<void> {
    if (wait > 0 || isSending) return;
    setIsSending(true);
    setError('');
    try {
      await send();
    } catch (failure) {
      const message = failure instanceof AuthError ? failure.message : '';
      const seconds = waitSecondsFromError(message);
      if (seconds) startWait(seconds);
      else setError(message || failed);
    } finally {
      setIsSending(false);
    }
  }

  return { request, isSending, wait, startWait, error, setError };
}
