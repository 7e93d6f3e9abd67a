import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { ReturnToCall } from './ReturnToCall';

/** Whoever left a call for the lock gets back to it without the PIN. */
export function CallOnLock() {
  const insets = useSafeAreaInsets();
  return (
    // Above the mark that stands there.
    <View style={[styles.place, { top: insets.top + 2 }]}>
      <ReturnToCall />
    </View>
  );
}

const styles = StyleSheet.create({
  place: { position: 'absolute', end: 14, zIndex: 1000 },
});
