import { useEffect, useState } from 'react';
import { Freeze } from 'react-freeze';

import type { RestsBesideProps } from './RestsBeside';

/** What was just opened is drawn by then. */
const AT_REST_MS = 1_000;
/** Sooner than a finger swipes on after a tap. */
const SOON_MS = 300;

/**
 * Leaves a drawn tab out of the page while no single swipe shows it: whoever came back
 * from a chat would else wait until the lists of all tabs have measured themselves.
 */
export function RestsBeside({ distance, children }: RestsBesideProps) {
  const isFar = distance > 1;
  const [isResting, setIsResting] = useState(false);
  useEffect(() => {
    const rest = () => setIsResting(isFar);
    const timer = setTimeout(rest, isFar ? AT_REST_MS : SOON_MS);
    return () => clearTimeout(timer);
  }, [isFar]);
  return <Freeze freeze={isResting && distance > 0}>{children}</Freeze>;
}
