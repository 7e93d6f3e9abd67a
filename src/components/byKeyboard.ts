import type { PressableProps } from 'react-native';

/** Phones press everything in one way. */
export const byKeyboard = (_role: PressableProps['role']): object | undefined =>
  undefined;
