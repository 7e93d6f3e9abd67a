import { useEffect, useState, useSyncExternalStore } from 'react';

import { retryPreparation } from './accountLifecycle';
import {
  hasSignedInPart,
  loadSignedInPart,
  onSignedInPart,
} from './signedInPartLoader';

export const useHasSignedInPart = (): boolean =>
  useSyncExternalStore(onSignedInPart, hasSignedInPart);

/** For a screen that comes with it, and can be asked for before it is there. */
export function useSignedInPart() {
  const isThere = useHasSignedInPart();
  const [hasFailed, setFailed] = useState(false);
  useEffect(() => {
    if (!isThere && !hasFailed) loadSignedInPart().catch(() => setFailed(true));
  }, [isThere, hasFailed]);
  const retry = () => void retryPreparation().then(() => setFailed(false));
  return { isThere, hasFailed, retry };
}
