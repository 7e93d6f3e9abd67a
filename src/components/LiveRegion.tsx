import { StyleSheet, View, type ViewProps } from 'react-native';

/**
 * A screen reader says what comes or changes in here. It stands there before that
 * comes, and takes no room until then: only a change is said.
 */
export function LiveRegion({ children, style, ...view }: ViewProps) {
  const isEmpty = !children;
  return (
    <View
      // One that only lays out its children would never reach the phone's screen.
      collapsable={false}
      aria-live="polite"
      {...view}
      style={[style, isEmpty && styles.empty]}
    >
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ empty: { position: 'absolute' } });
