import { type RefCallback, useCallback, useState } from 'react';
import type { View } from 'react-native';

/** Browsers let pictures rest by themselves that nobody sees. */
export const sightOfList = {};
export const useIsInSight = () => true;

/** For what asks the server while it is seen, which no browser holds back. */
export function useSight() {
  const [isInSight, setIsInSight] = useState(false);
  const ref: RefCallback<View> = useCallback((view) => {
    if (!view) return;
    const observer = new IntersectionObserver((changes) =>
      setIsInSight(changes.at(-1)?.isIntersecting === true),
    );
    // In a browser each view is an element.
    observer.observe(view as unknown as Element);
    return () => observer.disconnect();
  }, []);
  return { isInSight, ref };
}
