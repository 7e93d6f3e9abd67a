import { useCallback, useLayoutEffect, useRef } from 'react';

/**
 * One function for the life of a component that calls the newest one: rows of
 * long lists then stay as they are when only the handler was made anew.
 */
export function useStableCallback<Args extends unknown[], Result>(
  callback: (...args: Args) => Result,
): (...args: Args) => Result {
  const latest = useRef(callback);
  useLayoutEffect(() => {
    latest.current = callback;
  });
  return useCallback((...args: Args) => latest.current(...args), []);
}
