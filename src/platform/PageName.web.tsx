import { useIsFocused } from 'expo-router';
import { useEffect } from 'react';

import type { PageNameProps } from './PageName';
import { sayAloud } from './sayAloud';

const PRODUCT = document.title;

/** Browsers say what a page is called only when it has loaded. */
export function PageName({ title, said = title }: PageNameProps): null {
  const isInFront = useIsFocused();
  useEffect(() => {
    if (isInFront && title) document.title = `${title} – ${PRODUCT}`;
  }, [isInFront, title]);
  useEffect(() => {
    if (isInFront && said) sayAloud(said);
  }, [isInFront, said]);
  return null;
}
