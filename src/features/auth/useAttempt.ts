import { useState } from 'react';

import { AuthError } from '../../services/signInRules';

/** What a form sends, one at a time, and why it went no further. */
export function useAttempt() {
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState('');

  /** `failed` is said where the server gave no reason. */
  async function attempt(
    step: () => Promise<void>,
    failed: string,
  ): Promise<void> {
    if (isBusy) return;
    setIsBusy(true);
    setError('');
    try {
      await step();
    } catch (failure) {
      setError(failure instanceof AuthError ? failure.message : failed);
    } finally {
      setIsBusy(false);
    }
  }

  return { attempt, isBusy, error };
}
