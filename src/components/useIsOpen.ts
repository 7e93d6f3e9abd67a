import { type RefObject, useEffect, useRef } from 'react';

/** For what ends later: elsewhere nobody would know what it is about. */
export function useIsOpen(): RefObject<boolean> {
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  return isOpen;
}
