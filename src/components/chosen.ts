import type { PressableProps } from 'react-native';

/** Phones say of anything that is pressed whether it is selected. */
export const chosen = (
  _isSelected: boolean | undefined,
  _role: PressableProps['role'],
): object | undefined => undefined;
