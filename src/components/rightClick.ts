import type { PressableProps } from 'react-native';

type LongPress = PressableProps['onLongPress'];

/** A phone has no second button. */
export const rightClick = (_: LongPress): object | undefined => undefined;
