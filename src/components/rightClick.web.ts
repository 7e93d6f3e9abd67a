import type { GestureResponderEvent, PressableProps } from 'react-native';

type LongPress = PressableProps['onLongPress'];

/**
 * The mouse's second button, or the keyboard's menu key, does at once what
 * holding does. A finger that holds has been answered already.
 */
export const rightClick = (onLongPress: LongPress) =>
  onLongPress && {
    onContextMenu(event: GestureResponderEvent) {
      if (event.isDefaultPrevented()) return;
      event.preventDefault();
      onLongPress(event);
    },
  };
