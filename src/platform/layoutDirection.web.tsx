import { useSyncExternalStore } from 'react';
import { StyleSheet, View } from 'react-native';

import type {
  DirectionRoot as DirectionRootType,
  LayoutDirection,
} from './layoutDirection.types';

type Direction = 'ltr' | 'rtl';

/** Decided once for the life of the page, as on a phone. */
let direction: Direction | undefined;
let redrawRoot = () => {};

export const layoutDirection: LayoutDirection = {
  isRtl: () => direction === 'rtl',
  follow: (language, rtl) => {
    document.documentElement.lang = language;
    if (direction) return;
    direction = rtl ? 'rtl' : 'ltr';
    // Dialogs hang on the page itself, outside the root.
    document.documentElement.dir = direction;
    redrawRoot();
  },
};

function subscribe(listener: () => void) {
  redrawRoot = listener;
  return () => {
    redrawRoot = () => {};
  };
}

export const DirectionRoot: DirectionRootType = ({ children }) => {
  const dir = useSyncExternalStore(subscribe, () => direction ?? 'ltr');
  // Spread, because only the browser's View knows this property.
  const directed = { dir };
  return (
    <View style={styles.root} {...directed}>
      {children}
    </View>
  );
};

const styles = StyleSheet.create({ root: { flex: 1 } });
