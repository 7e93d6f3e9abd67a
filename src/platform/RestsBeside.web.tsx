import { useNavigation } from 'expo-router';
import type { MaterialTopTabNavigationProp } from 'expo-router/js-top-tabs';
import type { ParamListBase } from 'expo-router/react-navigation';
import { useEffect, useState } from 'react';
import { Freeze } from 'react-freeze';

import type { RestsBesideProps } from './RestsBeside';

/** The tab in front comes first, then one after another. */
const STEP_MS = 400;

/**
 * Leaves the tabs beside the one in front out of the page while a chat covers them all,
 * and for a moment longer: whoever comes back would else wait until the lists of all
 * have measured themselves.
 */
export function RestsBeside({
  distance,
  isCovered,
  children,
}: RestsBesideProps) {
  const navigation =
    useNavigation<MaterialTopTabNavigationProp<ParamListBase>>();
  const [isLeftOut, setIsLeftOut] = useState(isCovered);
  if (isCovered && !isLeftOut) setIsLeftOut(true);
  useEffect(() => {
    if (isCovered || !isLeftOut) return;
    const comeBack = () => setIsLeftOut(false);
    const timer = setTimeout(comeBack, distance * STEP_MS);
    // A finger brings it into sight.
    const stop = navigation.addListener('swipeStart', comeBack);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [isCovered, isLeftOut, distance, navigation]);
  return <Freeze freeze={isLeftOut && distance > 0}>{children}</Freeze>;
}
