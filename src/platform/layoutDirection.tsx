import { I18nManager } from 'react-native';

import type {
  DirectionRoot as DirectionRootType,
  LayoutDirection,
} from './layoutDirection.types';

export const layoutDirection: LayoutDirection = {
  isRtl: () => I18nManager.isRTL,
  // Left and right change places with the layout.
  textAlignFor: (script) =>
    (script === 'rtl') === I18nManager.isRTL ? 'left' : 'right',
  // Both are kept for the next start. Where the first allows it, the phone's language
  // of that day takes the place of the second: see PhoneDirection.kt.
  follow: (_language, { isRtl, isChosen }) => {
    I18nManager.allowRTL(!isChosen);
    I18nManager.forceRTL(isRtl);
  },
};

export const DirectionRoot: DirectionRootType = ({ children }) => children;
