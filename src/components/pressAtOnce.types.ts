import type { ViewProps } from 'react-native';

/**
 * For keys, which answer when a finger comes down and not when it leaves, also
 * while another still lies on the next key.
 */
export type PressAtOnce = (
  press: () => void,
  setPressed: (isPressed: boolean) => void,
) => ViewProps;
