import { View, type ViewStyle } from 'react-native';

import { useReducedMotion } from './useReducedMotion';

const moving = { transitionProperty: 'opacity, transform' };
const ARRIVE = {
  ...moving,
  transitionDuration: '240ms',
  transitionTimingFunction: 'cubic-bezier(0.3, 1.6, 0.5, 1)',
};
const LEAVE = { ...moving, transitionDuration: '140ms' };

// Types know only what phones have.
const shown = (transition: object): Record<'pill' | 'raised', ViewStyle> => ({
  pill: { ...transition, opacity: 1 },
  raised: { ...transition, transform: [{ translateY: -1 }] },
});
const hidden = (transition: object): Record<'pill' | 'raised', ViewStyle> => ({
  pill: { ...transition, opacity: 0, transform: [{ scaleX: 0.45 }] },
  raised: transition,
});

/** Two animated views for each tab would hold up the first chats. */
export function useTabHighlight(isFocused: boolean) {
  const reducedMotion = useReducedMotion();
  return {
    View,
    ...(isFocused
      ? shown(reducedMotion ? {} : ARRIVE)
      : hidden(reducedMotion ? {} : LEAVE)),
  };
}
