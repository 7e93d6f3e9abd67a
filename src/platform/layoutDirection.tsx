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
  // The system keeps both flags and reads them when the runtime starts.
  follow: (_language, rtl) => {
    I18nManager.allowRTL(rtl);
    I18nManager.forceRTL(rtl);
  },
};

export const DirectionRoot: DirectionRootType = ({ children }) => children;
