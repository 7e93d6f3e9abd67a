import { BackHandler } from 'react-native';

import type { OnBackButton } from './backButton.types';

export const onBackButton: OnBackButton = (handle) => {
  const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
    handle();
    return true;
  });
  return () => subscription.remove();
};

/** A phone tells the window itself. */
export const onBackOverWindow: OnBackButton = () => () => undefined;
