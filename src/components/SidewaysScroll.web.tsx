import type { ComponentProps } from 'react';
import { type GestureResponderEvent, ScrollView } from 'react-native';

/** The tabs around the row would follow the finger that moves it. */
function keepTabs(event: GestureResponderEvent): void {
  const { scrollWidth, clientWidth } = event.currentTarget;
  if (scrollWidth > clientWidth) event.stopPropagation();
}

export const SidewaysScroll = (props: ComponentProps<typeof ScrollView>) => (
  <ScrollView {...props} horizontal onTouchMove={keepTabs} />
);
