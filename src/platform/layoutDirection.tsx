import { I18nManager } from 'react-native';

import type {
  DirectionRoot as DirectionRootType,
  LayoutDirection,
} from './layoutDirection.types';

export const layoutDirection: LayoutDirection = {
  isRtl: () => I18nManager.isRTL,
  // The system keeps both flags and reads them when the runtime starts.
  follow: (_language, rtl) => {
    I18nManager.allowRTL(rtl);
    I18nManager.forceRTL(rtl);
  },
};

export const DirectionRoot: DirectionRootType = ({ children }) => children;
